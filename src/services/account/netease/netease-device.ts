import { bytesToHex } from '@noble/hashes/utils.js';
import * as v from 'valibot';
import {
  NETEASE_DESKTOP_CLIENT,
  NETEASE_DESKTOP_VISITOR,
  NETEASE_SCANNED_PAGE,
} from '../../../data/sources/netease/netease-config';
import type { Cookies } from '../cookies';

export const neteaseDeviceSchema = v.object({
  os: v.string(),
  appver: v.string(),
  osver: v.string(),
  deviceId: v.string(),
});

/**
 * The machine that a login belongs to, as cookies. The service may end a login that comes from another one, so each
 * keeps its own, also when a later QOR calls itself a newer client.
 */
export type NeteaseDevice = Readonly<v.InferOutput<typeof neteaseDeviceSchema>>;

export function newNeteaseDevice(): NeteaseDevice {
  const random = crypto.getRandomValues(new Uint8Array(26));
  return { ...NETEASE_DESKTOP_CLIENT, deviceId: bytesToHex(random).toUpperCase() };
}

/** What the desktop client says of itself when it asks for a login. */
export function introduce(device: NeteaseDevice, now: Date): Cookies {
  const milliseconds = now.getTime();
  const number = Math.floor(Math.random() * 10_000);
  return {
    ...device,
    ...NETEASE_DESKTOP_VISITOR,
    buildver: String(Math.floor(milliseconds / 1000)),
    requestId: `${milliseconds}_${String(number).padStart(4, '0')}`,
  };
}

/** What the QR code holds, by which the phone names the computer. */
export function scanAddress(unikey: string, { deviceId }: NeteaseDevice, now: Date): string {
  const chainId = `v1_${deviceId}_pc_login_${now.getTime()}`;
  return `${NETEASE_SCANNED_PAGE}?codekey=${unikey}&chainId=${chainId}&hdw_device=pc&hdw_appid=pc&hitExp=1`;
}
