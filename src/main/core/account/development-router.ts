/** A router that stands in for the real one while we develop, with a certificate of its own. */
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { developmentSwitches, routerPage } from '../../development-switches.ts';

/** From now on this process believes its certificate. */
export function trustDevelopmentRouter(packaged: boolean): void {
  const { routerCertificate } = developmentSwitches(process.env, packaged);
  if (routerCertificate) setDefaultCACertificates([...getCACertificates(), routerCertificate]);
}

/** Where the pages of a router are opened. */
export function routerPages(packaged: boolean): (routerUrl: string) => string {
  const switches = developmentSwitches(process.env, packaged);
  return routerUrl => routerPage(routerUrl, switches);
}
