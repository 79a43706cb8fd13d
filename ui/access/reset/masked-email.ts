/** Enough of an address to know one's own by, for a screen that anybody may see. */
export function maskEmail(address: string): string {
  const [name = "", domain] = address.split("@");
  if (domain === undefined) return "∗∗∗∗@∗∗∗∗.∗∗∗";
  if (name.length < 4) return `∗∗@${domain}`;
  return `${name.slice(0, 2)}${"∗".repeat(name.length - 4)}${name.slice(-2)}@${domain}`;
}
