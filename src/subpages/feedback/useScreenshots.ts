import { computed, ref } from 'vue'
import { useTemporaryFiles } from '@/composables/useTemporaryFiles'
import { chooseAlbumImages, uploadFeedbackImage } from '@/utils/image'
import { serverReason, showError, showInfo } from '@/utils/toast'

interface Screenshot {
  path: string
  /** The backend's name for the picture, once uploaded. */
  key?: string
  state?: 'uploading' | 'failed'
}

const maxScreenshots = 3

/** Screenshots that are uploaded as soon as they are chosen, in parallel. */
export function useScreenshots() {
  const pictures = ref<Screenshot[]>([])
  const flights = new Set<Promise<void>>()
  const uploaded = async () => {
    while (flights.size) await Promise.all(flights)
  }
  useTemporaryFiles(() => pictures.value, uploaded)
  const hasRoom = computed(() => pictures.value.length < maxScreenshots)

  async function add() {
    let finish = () => {}
    const flight = new Promise<void>((resolve) => (finish = resolve))
    try {
      const onChosen = () => void flights.add(flight)
      const { tempFilePaths, left: omitted } = await chooseAlbumImages(
        maxScreenshots - pictures.value.length,
        { onChosen },
      )
      for (const path of tempFilePaths) if (hasRoom.value) upload(pictures.value.push({ path }) - 1)
      if (omitted) showInfo(`超出 ${maxScreenshots} 张未添加`)
    } catch (failure) {
      const { errMsg, message } = failure as { errMsg?: string; message?: string }
      if (!/cancel/i.test(errMsg ?? message ?? '')) showError(message, '选择图片失败')
    } finally {
      flights.delete(flight)
      finish()
    }
  }

  function upload(index: number) {
    const picture = pictures.value[index]!
    picture.state = 'uploading'
    const flight = uploadFeedbackImage(picture.path).then(
      ({ key }) => Object.assign(picture, { key, state: undefined }),
      (failure) => {
        picture.state = 'failed'
        console.error('[Feedback] 截图上传失败:', failure)
        const number = pictures.value.indexOf(picture) + 1
        if (number) showInfo(serverReason(failure) || `第${number}张截图上传失败`)
      },
    )
    const landed = flight.then(() => void flights.delete(landed))
    flights.add(landed)
  }

  return {
    pictures,
    hasRoom,
    add,
    retry: upload,
    remove: (index: number) => void pictures.value.splice(index, 1),
    /** Waits for all uploads and returns their keys. If one has failed, shows an error and returns undefined. */
    async settled(): Promise<string[] | undefined> {
      await uploaded()
      const failed = pictures.value.findIndex(({ key }) => !key)
      if (failed < 0) return pictures.value.map(({ key }) => key!)
      showInfo(`第${failed + 1}张截图上传失败，请重试`)
      return undefined
    },
  }
}
