// Runs before the first paint, so that the colours don't flash: applies the user's theme, or light.
;(function () {
  var choice = 'light'
  try {
    choice = JSON.parse(localStorage.getItem('app_theme')) || choice
  } catch {
    // If the stored theme can't be read, the page stays light.
  }
  if (choice === 'system') choice = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'
  document.documentElement.dataset.theme = choice
})()
