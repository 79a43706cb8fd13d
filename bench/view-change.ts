/** Runs inside the page: from the click on a button to the moment at which the new view has been painted. */
export async function changeView([button, heading]: string[]): Promise<number> {
  const begun = performance.now();
  document.querySelector<HTMLElement>(`[aria-label="${button}"]`)?.click();
  const isThere = () =>
    [...document.querySelectorAll("h2")].some(({ textContent }) => textContent === heading);
  while (!isThere()) await new Promise(requestAnimationFrame);
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
  return performance.now() - begun;
}
