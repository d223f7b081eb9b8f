import { failureText } from '../../core/i18n/failures'
import type { Html } from '../../core/ui/html'
import { openDrawer } from '../../core/ui/modal/drawer'
import type { DevicesViewModel } from './devices.vm'

/** A panel beside the devices that reads what it shows when it opens, and again after each change. */
export async function openPanel<Data>(
  vm: DevicesViewModel,
  { title, read, content }: { title: string; read: () => Promise<Data>; content: (data: Data) => Html },
) {
  const { i18n, toastService } = vm
  const fail = (error: unknown) => void toastService.error(failureText(error, i18n))
  let data: Data
  try {
    data = await read()
  } catch (error) {
    return fail(error)
  }
  const { element, draw } = openDrawer({ i18n, title, content: () => content(data) })

  return {
    element,
    draw,
    data: () => data,
    /** Does something, shows what has come of it, and says so. */
    async run(work: () => Promise<unknown>, done?: string) {
      try {
        await work()
        data = await read()
        if (done) toastService.success(done)
      } catch (error) {
        fail(error)
      }
      draw()
    },
  }
}
