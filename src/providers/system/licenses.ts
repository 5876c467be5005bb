import type { License } from '../../platform/licenses';
import { platformProvider } from '../../platform-provider';
import { futureProvider } from '../../state/provider';

const protocolResearch: License = {
  name: 'Protocol research',
  kind: 'CC BY-NC 4.0, MIT',
  text: [
    'QOR reaches Bilibili, YouTube, NetEase Cloud Music and QQ Music through their private interfaces. The shapes of the endpoints, the steps of signing and the constants of the protocols come from public write-ups of those interfaces, not from the source code of any project.',
    'bilibili-API-collect (Creative Commons BY-NC 4.0) documents the endpoints of Bilibili and the public key of its cookie refresh.',
    'NeteaseCloudMusicApi (MIT) is the reference for the request format of NetEase Cloud Music.',
    'The full record is the file NOTICES.md in the source repository of QOR.',
  ].join('\n\n'),
};

export const licensesProvider = futureProvider(
  'licenses',
  async (ref) => [protocolResearch, ...(await ref.read(platformProvider).page.packageLicenses())],
  { autoDispose: true },
);
