import { useMemo } from 'react';
import { SourceIds } from '../../../../../data/models/source-ids';
import { useTexts } from '../../../../../i18n/use-texts';
import { platformProvider } from '../../../../../platform-provider';
import {
  bilibiliAccountServiceProvider,
  neteaseAccountServiceProvider,
  youtubeAccountServiceProvider,
} from '../../../../../services/account/account-services';
import { BilibiliWebLogin } from '../../../../../services/account/bilibili/bilibili-web-login';
import { NeteaseWebLogin } from '../../../../../services/account/netease/netease-web-login';
import { YouTubeWebLogin } from '../../../../../services/account/youtube/youtube-web-login';
import { useWatch } from '../../../../../state/react';
import { LoginFrame } from './login-frame';

export function BilibiliLoginPage() {
  const t = useTexts();
  const service = useWatch(bilibiliAccountServiceProvider);
  const web = useMemo(() => new BilibiliWebLogin(service), [service]);
  const qr = { service, waitingText: t.account.qrWaiting, tellsWhyExpired: true };
  return <LoginFrame platform={SourceIds.bilibili} web={web} qr={qr} />;
}

export function YouTubeLoginPage() {
  const service = useWatch(youtubeAccountServiceProvider);
  const { clock } = useWatch(platformProvider);
  const web = useMemo(() => new YouTubeWebLogin(service, clock), [service, clock]);
  return <LoginFrame platform={SourceIds.youtube} web={web} />;
}

export function NeteaseLoginPage() {
  const t = useTexts();
  const service = useWatch(neteaseAccountServiceProvider);
  const web = useMemo(() => new NeteaseWebLogin(service), [service]);
  const qr = { service, waitingText: t.account.neteaseQrWaiting, tellsWhyExpired: false };
  return <LoginFrame platform={SourceIds.netease} web={web} qr={qr} />;
}
