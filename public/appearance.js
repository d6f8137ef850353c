// Runs before the first paint, so that nothing flashes: the user's choice, else light.
;(function () {
  var choice = 'light'
  try {
    choice = JSON.parse(localStorage.getItem('app_theme')) || choice
  } catch {
    // A choice that can't be read counts as none.
  }
  if (choice === 'system') choice = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'
  document.documentElement.dataset.theme = choice
})()
