import { expect, test } from 'vitest'
import type { OperatorListItem, OperatorThread } from '@/api/feedback'
import { code, startJourney } from './support'

const operatorPhone = '13900139000'

/** Sends requests as an operator. */
async function operatorOf(address: string) {
  let token = ''
  const ask = async <T>(method: string, path: string, body?: object): Promise<T> => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
    const response = await fetch(`${address}/api/v1${path}`, { method, headers, body: JSON.stringify(body) })
    return ((await response.json()) as { data: T }).data
  }
  const post = (path: string, body: object) =>
    fetch(`${address}/api/v1${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
  await post('/otp/send', { receiver: operatorPhone, purpose: 'login' })
  const response = await post('/auth/login/otp', { identity: operatorPhone, code })
  token = ((await response.json()) as { access_token: string }).access_token
  return ask
}

/** A photo of more than 5 MB, as phones take them. */
function heavyPicture(): Buffer {
  const width = 1500
  const height = 1200
  const headers = 54
  const file = Buffer.alloc(headers + width * height * 3)
  file.write('BM')
  file.writeUInt32LE(file.length, 2)
  file.writeUInt32LE(headers, 10)
  file.writeUInt32LE(40, 14)
  file.writeInt32LE(width, 18)
  file.writeInt32LE(height, 22)
  file.writeUInt16LE(1, 26)
  file.writeUInt16LE(24, 28)
  return file
}

test('sends a feedback with three pictures, and reads and answers the reply from its message', async () => {
  const journey = await startJourney()
  const { page, address } = journey
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  try {
    await journey.signIn('13900006161')
    await journey.open('subpages/my/help-feedback/help-feedback')
    await press('去反馈')
    await page.getByRole('radio', { name: '故障反馈' }).click()
    await page.getByLabel('详细描述').fill('净值少了一天\n第二行说明')
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press('添加截图')])
    const picture = { name: 'a.png', mimeType: 'image/png', buffer: await page.screenshot() }
    const photo = { name: 'photo.bmp', mimeType: 'image/bmp', buffer: heavyPicture() }
    await chooser.setFiles([picture, { ...picture, name: 'b.png' }, photo])
    await press('提交反馈')
    await page.getByText('感谢您的反馈！').waitFor()
    await press('历史反馈')
    await page.getByRole('button', { name: '净值少了一天 第二行说明' }).click()
    await page.getByText('等待回复中').waitFor()

    const operator = await operatorOf(address)
    const { items } = await operator<{ items: OperatorListItem[] }>('GET', '/feedback/admin/list?type=bug')
    const thread = `/feedback/admin/${items[0]!.id}`
    const { images } = await operator<OperatorThread>('GET', thread)
    const seen = await Promise.all(images.map((image) => fetch(image)))
    expect(seen.map(({ headers }) => headers.get('Content-Type'))).toEqual([
      'image/png',
      'image/png',
      'image/jpeg',
    ])
    const reply = encodeURIComponent('已补上，见[说明](https://help.example.com/a)')
    await operator('POST', `${thread}/reply?reply=${reply}`)

    await journey.open('subpages/notification/list')
    await page.getByRole('button', { name: /你的反馈有新回复/ }).click()
    await press('立即查看')
    await page.getByRole('listitem').getByRole('button', { name: '说明' }).waitFor()
    const mine = '谢谢，[这里](https://example.com)也对了'
    await page.getByRole('textbox', { name: '回复内容' }).fill(mine)
    await press('发送')
    // Links in users' texts aren't clickable.
    await page.getByRole('listitem').filter({ hasText: mine }).waitFor()
    expect(await operator<OperatorThread>('GET', thread)).toMatchObject({
      last_reply_type: 'user',
      replies: [{ sender_type: 'admin' }, { sender_type: 'user', content: mine }],
    })
  } finally {
    await journey.end()
  }
})
