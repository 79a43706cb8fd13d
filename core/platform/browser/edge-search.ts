/** By their place on the keyboard's key list, as the browser does: with a Hindi layout "f" is another letter. */
const [F, G, F3] = [70, 71, 114];

/** Edge sends the whole page to its maker as soon as somebody searches in it. */
export function refuseEdgeSearch(isMac: boolean): void {
  if (!navigator.userAgent.includes("Edg/")) return;
  const refuse = (event: KeyboardEvent) => {
    const { keyCode } = event;
    const isCommand = (isMac ? event.metaKey : event.ctrlKey) && !event.altKey;
    const opensSearch = isCommand ? keyCode === F || keyCode === G : !isMac && keyCode === F3;
    if (opensSearch) event.preventDefault();
  };
  // Before the pages, which keep some keys to themselves; what they do with these they still do.
  addEventListener("keydown", refuse, true);
}
