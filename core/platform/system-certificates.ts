/**
 * Some virus scanners look into encrypted connections, which then show a certificate of the scanner's.
 * The system trusts it, and so does the browser. Node.js doesn't by itself: nobody could sign in.
 */
import tls from "node:tls";
import type { OsName } from "./platform";

/** Later versions of Node.js have them. */
interface Certificates {
  getCACertificates?(from: "default" | "system"): string[];
  setDefaultCACertificates?(certificates: string[]): void;
}

/**
 * For every connection that this process makes from now on; a thread would have to ask for itself. Not on
 * a Mac, where the system can take most of a minute to answer.
 */
export function trustWhatSystemTrusts(osName: OsName, report: (line: string) => void): void {
  const { getCACertificates, setDefaultCACertificates } = tls as Certificates;
  if (osName === "darwin" || !getCACertificates || !setDefaultCACertificates) return;
  try {
    setDefaultCACertificates([...getCACertificates("default"), ...getCACertificates("system")]);
  } catch (error) {
    report(`The certificates that the system trusts can't be taken over: ${error}`);
  }
}
