import { reactive, readonly } from 'vue'

/**
 * Toast, loading mask, dialogs and action sheet: four layers that belong to the app, not to a page.
 * The layers component draws them; everybody else calls these functions.
 */

export interface ToastOptions {
  title: string
  icon?: 'none' | 'success' | 'error'
  /** Milliseconds; 1500 when absent. */
  duration?: number
}

export interface DialogOptions {
  title?: string
  content?: string
  confirmText?: string
  cancelText?: string
  /** False for a dialog with the one button. */
  showCancel?: boolean
  /** It tells what happened, whatever its buttons offer: it stays when its page goes. */
  tells?: boolean
  /** The confirming button warns: what it does can't be taken back. */
  danger?: boolean
  /** The dialog asks for one line of text. */
  editable?: boolean
  placeholder?: string
}

export interface DialogResult {
  confirm: boolean
  /** What was typed into an editable dialog. */
  content: string
}

interface OpenDialog extends DialogOptions {
  id: number
  close: (result: DialogResult) => void
}

interface OpenActionSheet {
  title?: string
  items: string[]
  /** What they do can't be taken back. */
  danger: boolean
  close: (index: number) => void
}

const layers = reactive({
  toast: undefined as Required<ToastOptions> | undefined,
  loading: undefined as string | undefined,
  /** The first is on screen; the others wait for it. */
  dialogs: [] as OpenDialog[],
  actionSheet: undefined as OpenActionSheet | undefined,
})

export const openLayers = readonly(layers)

let toastTimer: ReturnType<typeof setTimeout> | undefined
let dialogCount = 0

/** Shows a short message; a new one replaces the old one at once. */
export function showToast(options: ToastOptions): void {
  clearTimeout(toastTimer)
  layers.toast = { icon: 'none', duration: 1500, ...options }
  toastTimer = setTimeout(hideToast, layers.toast.duration)
}

export function hideToast(): void {
  clearTimeout(toastTimer)
  layers.toast = undefined
}

/** Covers the screen until `hideLoading`; touches don't pass. */
export function showLoading(title = '加载中...'): void {
  layers.loading = title
}

export function hideLoading(): void {
  layers.loading = undefined
}

/**
 * Asks above everything else. Closing without a choice counts as not confirmed, and so does a question that is open
 * already: a second tap asked it.
 */
export function showDialog(options: DialogOptions): Promise<DialogResult> {
  const isSame = (open: DialogOptions) => open.title === options.title && open.content === options.content
  if (layers.dialogs.some(isSame)) return Promise.resolve({ confirm: false, content: '' })
  return new Promise((resolve) => {
    const id = ++dialogCount
    layers.dialogs.push({
      ...options,
      id,
      close(result) {
        const index = layers.dialogs.findIndex((dialog) => dialog.id === id)
        if (index < 0) return
        layers.dialogs.splice(index, 1)
        resolve(result)
      },
    })
  })
}

/** Lets the user choose one of several lines; -1 when the sheet was closed without a choice. */
export function showActionSheet(items: string[], title?: string, danger = false): Promise<number> {
  layers.actionSheet?.close(-1)
  return new Promise((resolve) => {
    layers.actionSheet = {
      title,
      items,
      danger,
      close(index) {
        layers.actionSheet = undefined
        resolve(index)
      },
    }
  })
}
