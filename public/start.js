// Runs before the app and in older words than the app's own. Who can't start it is told why; who left it with a total on
// screen finds that again at once, while the app begins behind it.
;(function () {
  var start = document.getElementById('start-screen')
  // Missing where a developer's page runs the app by itself.
  var app = document.getElementById('app-script')

  function tell(text) {
    if (start.nextElementSibling) start.nextElementSibling.remove()
    start.lastElementChild.textContent = text
  }

  function canStore() {
    try {
      return localStorage.length >= 0
    } catch {
      return false
    }
  }

  function isUnchanged(source) {
    return String(localStorage.getItem(source[0])).slice(-100) === source[1]
  }

  // Only what this app drew, for this user, in the colours and from the figures of now. `src/startSnapshot.ts` keeps it.
  function drawPicture() {
    if (!/^(#\/(pages\/home\/home)?)?$/.test(location.hash) || document.hidden) return false
    try {
      var user = JSON.parse(localStorage.getItem('user_info'))
      var picture = JSON.parse(localStorage.getItem('start_picture_cache::' + user.id)).data
      if (picture.app !== app.getAttribute('href')) return false
      if (picture.theme !== document.documentElement.dataset.theme) return false
      if (!picture.from.every(isUnchanged)) return false
      start.insertAdjacentHTML('afterend', picture.html)
      return true
    } catch {
      return false
    }
  }

  // Who taps the picture taps what the app puts in its place. The picture itself takes no taps, so that they meet what
  // lies below it; an iPhone tells of them only where that element listens.
  function handOnTaps() {
    var place
    start.addEventListener('click', function (event) {
      place = event
    })
    new MutationObserver(function (_, observer) {
      observer.disconnect()
      var element = place && document.elementFromPoint(place.clientX, place.clientY)
      var button = element && element.closest('button')
      if (button) button.click()
    }).observe(start.parentElement, { childList: true })
  }

  function runApp() {
    if (!app) return
    var script = document.createElement('script')
    script.type = 'module'
    script.crossOrigin = ''
    script.src = app.getAttribute('href')
    document.head.append(script)
  }

  // The latest of what the app can't do without.
  if (!window.WeakRef || !CSS.supports('inset', '0')) {
    return tell('手机系统或浏览器版本过低，无法使用 Velmora。请升级后重新打开。')
  }
  if (!canStore()) {
    return tell(
      '浏览器禁止了本地存储，无法保存登录状态。请在浏览器设置中允许 Cookie 和网站数据，然后重新打开。',
    )
  }
  // A file that didn't come, or couldn't be run. Once there is a page, the app tells of its failures itself.
  addEventListener(
    'error',
    function (event) {
      if (!(event.target instanceof HTMLImageElement))
        tell('暂时无法打开。请检查网络后重新打开；如果仍然这样，请升级手机系统或浏览器。')
    },
    true,
  )
  if (!drawPicture()) return runApp()
  handOnTaps()
  requestAnimationFrame(function () {
    setTimeout(runApp)
  })
})()
