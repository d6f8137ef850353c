// Runs before the app and in older words than the app's own: who can't start it is told why.
;(function () {
  var start = document.getElementById('start-screen')

  function tell(text) {
    start.lastElementChild.textContent = text
  }

  function refuse(text) {
    tell(text)
    // The app finds no place to draw itself.
    document.getElementById('app').removeAttribute('id')
  }

  function canStore() {
    try {
      return localStorage.length >= 0
    } catch {
      return false
    }
  }

  // The latest of what the app can't do without.
  if (!window.WeakRef || !CSS.supports('inset', '0')) {
    refuse('手机系统或浏览器版本过低，无法使用 Velmora。请升级后重新打开。')
  } else if (!canStore()) {
    refuse('浏览器禁止了本地存储，无法保存登录状态。请在浏览器设置中允许 Cookie 和网站数据，然后重新打开。')
  } else {
    // A file that didn't come, or couldn't be run. Once there is a page, the app tells of its failures itself.
    addEventListener(
      'error',
      function () {
        tell('暂时无法打开。请检查网络后重新打开；如果仍然这样，请升级手机系统或浏览器。')
      },
      true,
    )
  }
})()
