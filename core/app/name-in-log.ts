/**
 * People name papers after the numbers that stand on them, and the log isn't encrypted: it gets
 * "Registration KA## MJ ####.pdf".
 */
export function nameInLog(name: string): string {
  return name.replace(/\p{N}/gu, "#");
}
