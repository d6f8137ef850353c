// Runs before the app, in syntax that old browsers understand. If the browser is too old, it says so. If the app was
// left on home, it shows a snapshot of home's first card until the app has loaded.
;(function () {
  var start = document.getElementById('start-screen')
  // Missing when the dev server runs the app.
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

  // Shows the snapshot only if the current user, theme and data are the ones it was made with. `src/startSnapshot.ts`
  // saves it.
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

  // Repeats a tap on the snapshot on the element that the app puts in its place. The snapshot itself is inert, so the
  // start screen below it receives the taps; iOS sends click events only to elements with a listener.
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

  // The newest browser features that the app can't do without.
  if (!window.WeakRef || !CSS.supports('inset', '0')) {
    return tell('手机系统或浏览器版本过低，无法使用 Velmora。请升级后重新打开。')
  }
  if (!canStore()) {
    return tell(
      '浏览器禁止了本地存储，无法保存登录状态。请在浏览器设置中允许 Cookie 和网站数据，然后重新打开。',
    )
  }
  // A script that couldn't be loaded or run. After the first page has loaded, the app reports errors itself.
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
