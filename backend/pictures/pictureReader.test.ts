import { createCanvas } from '@napi-rs/canvas'
import { expect, test, vi } from 'vitest'
import { expectConsole } from '../../tests/expectConsole'
import { createPictureReader } from './pictureReader'
import { sidesOf } from './pictureSize'

test("reads a picture's size from its header", async () => {
  const drawn = createCanvas(321, 45)
  const files = await Promise.all([drawn.encode('png'), drawn.encode('jpeg'), drawn.encode('webp')])
  expect(files.map(sidesOf)).toEqual([
    [321, 45],
    [321, 45],
    [321, 45],
  ])
})

test('refuses a small file whose picture would take minutes to read', async () => {
  const file = Buffer.alloc(2000)
  file.write('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', 'latin1')
  file.writeUInt32BE(30_000, 16)
  file.writeUInt32BE(30_000, 20)
  const reader = createPictureReader()
  await expect(reader.read([file.toString('base64')])).rejects.toMatchObject({ status: 422 })
  expect(await reader.read([Buffer.from('no picture').toString('base64')])).toEqual([[]])
  reader.close()
})

test("refuses pictures while the reader's process can't be started, instead of ending the backend", async () => {
  expectConsole('A picture could not be read')
  const started = vi.spyOn(process, 'execPath', 'get').mockReturnValue('/removed/node')
  const reader = createPictureReader()
  const picture = await createCanvas(9, 9).encode('png')
  await expect(reader.read([picture.toString('base64')])).rejects.toMatchObject({ status: 503 })
  started.mockRestore()
  reader.close()
})
