import tls from 'node:tls';

/** Versions of Node.js before 22.19 don't have these. */
interface CertificateStores {
  getCACertificates?(store: 'default' | 'system'): string[];
  setDefaultCACertificates?(certificates: readonly string[]): void;
}

let areTrusted = false;

export function areSystemCertificatesTrusted(): boolean {
  return areTrusted;
}

/**
 * An antivirus program or a company's network that reads along has a certificate that only the system trusts. Reading
 * the system's takes a moment, so nobody pays for that who doesn't need it. Each thread has its own. Answers whether
 * they are trusted now.
 */
export function trustSystemCertificates(): boolean {
  const { getCACertificates, setDefaultCACertificates } = tls as typeof tls & CertificateStores;
  if (!areTrusted && getCACertificates && setDefaultCACertificates) {
    try {
      setDefaultCACertificates([...getCACertificates('default'), ...getCACertificates('system')]);
      areTrusted = true;
    } catch {
      // Then the refusal of the server's certificate stands.
    }
  }
  return areTrusted;
}
