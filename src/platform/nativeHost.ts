import { readFile, storeFile } from './files'
import type { PhoneHost, PickedFile } from './host'

/** What a native app provides. It passes and receives files, not the references of `files.ts`, which it can't read. */
export interface NativePhone extends Omit<PhoneHost, 'choosePictures' | 'chooseFile' | 'openFile'> {
  choosePictures(...options: Parameters<PhoneHost['choosePictures']>): Promise<File[]>
  chooseFile(...options: Parameters<PhoneHost['chooseFile']>): Promise<File>
  openFile(file: Blob, name: string): Promise<void>
}

const picked = (file: File): PickedFile => ({ path: storeFile(file), name: file.name, size: file.size })

export const nativeHost = (phone: NativePhone): PhoneHost => ({
  systemInfo: () => phone.systemInfo(),
  networkType: () => phone.networkType(),
  copyText: (text) => phone.copyText(text),
  choosePictures: async (options) => (await phone.choosePictures(options)).map(picked),
  chooseFile: async (options) => picked(await phone.chooseFile(options)),
  scanCode: () => phone.scanCode(),
  openAddress: (address) => phone.openAddress(address),
  async openFile(path, name) {
    const file = await readFile(path)
    if (!file) throw { errMsg: 'openFile:fail file not found' }
    await phone.openFile(file, name)
  },
  lockOrientation: (orientation) => phone.lockOrientation(orientation),
  vibrate: () => phone.vibrate(),
  signInProviders: () => phone.signInProviders(),
  signInWithWeChat: () => phone.signInWithWeChat(),
  signInWithApple: () => phone.signInWithApple(),
  isWeChatInstalled: () => phone.isWeChatInstalled(),
  exitApp: () => phone.exitApp(),
})
