// Runs before anything is drawn, so that a window in dark mode is dark from its first frame on.
// A plain file of its own, because the pages' security policy allows no script inside the page.
try {
  if (localStorage.getItem("theme-mode") === "dark")
    document.documentElement.dataset.theme = "dark";
} catch {
  // Without storage the window starts light.
}
