// Shows the theme of last time from the first paint on, until the settings are read.
{
  const systemTheme = matchMedia('(prefers-color-scheme: dark)').matches ? 'theme-dark' : 'theme-light'
  try {
    document.body.dataset.theme = localStorage.getItem('marwen-shell.theme') ?? systemTheme
  } catch {
    document.body.dataset.theme = systemTheme
  }
}
