/**
 * Shows a code until a phone confirms it, then stores the token like the app's own sign-in page and opens the app.
 */

const code = document.querySelector('#code')
const picture = code.querySelector('img')
const words = code.querySelector('span')
const refresh = code.querySelector('button')

const told = {
  pending: '',
  scanned: '已扫描，请在手机上确认',
  confirmed: '登录成功',
  expired: '二维码已过期',
  failed: '没有连上服务',
}

function show(progress) {
  code.dataset.progress = progress
  words.textContent = told[progress]
  refresh.hidden = progress !== 'expired' && progress !== 'failed'
}

async function post(path, body = {}) {
  const answer = await fetch(`/web-login/${path}`, { method: 'POST', body: JSON.stringify(body) })
  if (!answer.ok) throw new Error(`${path} answered ${answer.status}`)
  return answer.json()
}

async function begin() {
  const { secret, picture: drawn } = await post('code')
  picture.src = `data:image/svg+xml,${encodeURIComponent(drawn)}`
  picture.hidden = false
  show('pending')
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    // Without a response, ask again.
    const { progress, access_token, user } = await post('progress', { secret }).catch(() => ({}))
    if (!progress) continue
    show(progress)
    if (progress === 'expired') return
    if (progress === 'confirmed') return enter(access_token, user)
  }
}

function enter(token, user) {
  localStorage.setItem('auth_token', JSON.stringify(token))
  localStorage.setItem('user_info', JSON.stringify(user))
  location.replace('/')
}

const start = () => begin().catch(() => show('failed'))
refresh.addEventListener('click', start)

if (localStorage.getItem('auth_token')) location.replace('/')
else start()
