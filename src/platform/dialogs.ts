import { reactive, readonly } from 'vue'

/**
 * The app's toast, loading mask, dialogs and action sheet. They belong to the app, not to a page; `app-layers` draws
 * them.
 */

export interface ToastOptions {
  title: string
  icon?: 'none' | 'success' | 'error'
  /** In milliseconds. Default: 1500. */
  duration?: number
}

export interface DialogOptions {
  title?: string
  content?: string
  confirmText?: string
  cancelText?: string
  /** If false, the dialog has only one button. */
  showCancel?: boolean
  /** Informs about something that has happened, so it stays open when its page closes. */
  outlivesPage?: boolean
  /** Colours the confirm button as a warning: the action can't be undone. */
  danger?: boolean
  /** Contains a text field. */
  editable?: boolean
  placeholder?: string
}

export interface DialogResult {
  confirm: boolean
  /** The text that the user typed into an editable dialog. */
  content: string
}

interface OpenDialog extends DialogOptions {
  id: number
  close: (result: DialogResult) => void
}

interface OpenActionSheet {
  title?: string
  items: string[]
  /** Colours the choices as a warning: the actions can't be undone. */
  danger: boolean
  close: (index: number) => void
}

const layers = reactive({
  toast: undefined as Required<ToastOptions> | undefined,
  loading: undefined as string | undefined,
  /** Only the first dialog is shown; the others wait. */
  dialogs: [] as OpenDialog[],
  actionSheet: undefined as OpenActionSheet | undefined,
})

export const openLayers = readonly(layers)

let toastTimer: ReturnType<typeof setTimeout> | undefined
let dialogCount = 0

/** Shows a short message, which replaces the current one. */
export function showToast(options: ToastOptions): void {
  clearTimeout(toastTimer)
  layers.toast = { icon: 'none', duration: 1500, ...options }
  toastTimer = setTimeout(hideToast, layers.toast.duration)
}

export function hideToast(): void {
  clearTimeout(toastTimer)
  layers.toast = undefined
}

/** Blocks the screen until `hideLoading`. */
export function showLoading(title = '加载中...'): void {
  layers.loading = title
}

export function hideLoading(): void {
  layers.loading = undefined
}

/** Whether the same dialog is on screen, or waits until others are closed. */
export const isDialogOpen = ({ title, content }: DialogOptions): boolean =>
  layers.dialogs.some((open) => open.title === title && open.content === content)

/**
 * Shows a dialog above everything else. Resolves with `confirm: false` if the user closes it, or if the same dialog
 * is already open, e.g. after a double tap.
 */
export function showDialog(options: DialogOptions): Promise<DialogResult> {
  if (isDialogOpen(options)) return Promise.resolve({ confirm: false, content: '' })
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

/** Lets the user choose from a list. Resolves to the index, or to -1 if the user cancels. */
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
