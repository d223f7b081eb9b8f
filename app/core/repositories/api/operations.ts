/*
 * Turns declared operations into functions that send requests. The arguments of a call are split
 * into those for the path and the rest, which travels in the address or in the body. The answer is
 * unwrapped, except for files.
 */
import { pathFor, splitArguments } from '../../engine/operations/arguments'
import type { ApiOf, Operation } from '../../engine/operations/declare'
import { type Api, operations } from '../../engine/operations/domains'
import { isFileContent } from '../../files'
import type { ApiClient } from '../../http/api-client'
import { dataOf } from '../../http/http-client'
import { isRecord, recordOf } from '../../records'

/**
 * Undefined values are dropped, as String would send them as the word "undefined"; null is still
 * sent as "null". { from: 2, to: undefined } gives ?from=2, and without any value there is not
 * even a question mark.
 */
const inAddress = (sent: unknown) => {
  const given = Object.entries(recordOf(sent)).filter(([, value]) => value !== undefined)
  return given.length ? `?${new URLSearchParams(given.map(([name, value]) => [name, String(value)]))}` : ''
}

/** Files go in a form, which takes texts besides: a record goes as JSON. */
function bodyOf(sent: unknown) {
  const given = Object.entries(recordOf(sent)).filter(([, value]) => value !== undefined)
  // Without a file the value goes on as it came, undefined fields included.
  if (!given.some(([, value]) => isFileContent(value))) return sent
  const form = new FormData()
  for (const [name, value] of given) {
    // isRecord also accepts lists, so they become JSON here too, while null ends up as the text
    // "null".
    if (isFileContent(value)) form.set(name, new File([value.bytes as BlobPart], value.name, { type: value.type }))
    else form.set(name, isRecord(value) ? JSON.stringify(value) : String(value))
  }
  return form
}

async function ask(apiClient: ApiClient, operation: Operation, args: readonly unknown[]) {
  const { method, from, optional, file } = operation
  const { params, sent } = splitArguments(operation, args)
  const path = pathFor(operation, params)
  if (file) return apiClient.getFile(path + inAddress(sent))
  // The method is taken off the client and called on its own, so the client's methods must work
  // without `this`.
  const send = apiClient[method.toLowerCase() as Lowercase<typeof method>]<unknown>
  const answer =
    method === 'GET' || from === 'query'
      ? await dataOf(send(path + inAddress(sent)))
      : await dataOf(send(path, bodyOf(sent)))
  // The API answers an empty list in place of nothing.
  return optional && Array.isArray(answer) ? undefined : answer
}

/** Functions that each ask the web API for an operation. */
export const askingFor = <Operations extends object>(apiClient: ApiClient, asked: Operations) =>
  Object.fromEntries(
    Object.entries(asked).map(([name, operation]) => [name, (...args: unknown[]) => ask(apiClient, operation, args)]),
  ) as ApiOf<Operations>

/** The functions of a domain on the web. */
export const createApiTwin = <Domain extends keyof Api>(apiClient: ApiClient, domain: Domain) =>
  askingFor(apiClient, operations[domain]) as Api[Domain]
