import { createHttpClient, type Envelope } from './http-client'

/** Reaches the web API of this installation; paths begin with a slash and carry their own encoded query. */
export function createApiClient({ apiBaseUrl, patience }: { apiBaseUrl: string; patience?: number }) {
  const http = createHttpClient(patience)
  const buildUrl = (path: string) => apiBaseUrl + path
  return {
    buildUrl,
    get: <Data>(path: string) => http.get<Envelope<Data>>(buildUrl(path)),
    getFile: (path: string) => http.getFile(buildUrl(path)),
    post: <Data>(path: string, body?: unknown) => http.post<Envelope<Data>>(buildUrl(path), body),
    put: <Data>(path: string, body?: unknown) => http.put<Envelope<Data>>(buildUrl(path), body),
    patch: <Data>(path: string, body?: unknown) => http.patch<Envelope<Data>>(buildUrl(path), body),
    delete: <Data>(path: string, body?: unknown) => http.delete<Envelope<Data>>(buildUrl(path), body),
  }
}
export type ApiClient = ReturnType<typeof createApiClient>
