/** The browser goes by these codes, too: with a Hindi layout the same keys give other letters. */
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
  // Some parts of the pages keep their keys to themselves, so this has to hear of them first.
  addEventListener("keydown", refuse, true);
}
