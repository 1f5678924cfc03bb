import type { PictureRequest } from '@shell/api';

const GATEWAY = 'mv_tls_gate=';

interface Sources {
  serviceAddress: string;
  /** Hosts or addresses of the installation's own choice, and no writer's. */
  trusted: string[];
  authorization: () => string | undefined;
}

/**
 * The way by which windows load pictures. Whoever has put one of another site into a note would learn who reads
 * it, when and where: the service fetches those.
 */
export function outsidePictures({ serviceAddress, trusted, authorization }: Sources) {
  const service = new URL(serviceAddress);
  const trustedHosts = trusted.flatMap(hostOf);
  return (address: string): PictureRequest | undefined => {
    const { host, hostname, port, pathname } = new URL(address);
    const isOwn =
      port === service.port &&
      (hostname === service.hostname || hostname.endsWith(`.${service.hostname}`));
    const isByGateway = pathname.startsWith(`/${GATEWAY}`);
    if (trustedHosts.includes(host) || (isOwn && !isByGateway)) return undefined;
    const bare = address.replace(/^https?:\/\//i, '').replace(/#.*/s, '');
    const wanted = isByGateway ? bare.slice(bare.indexOf(GATEWAY) + GATEWAY.length) : bare;
    const headers = { accept: 'image/*', authorization: authorization() ?? '' };
    return { url: `${service.origin}/${GATEWAY}${wanted}`, headers };
  };
}

function hostOf(address: string): string[] {
  const full = address.includes('://') ? address : `https://${address}`;
  return address && URL.canParse(full) ? [new URL(full).host] : [];
}
