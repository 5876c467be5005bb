import { expect, it } from 'vitest';
import type { AudioEngine } from '../../../../platform/audio-engine';
import { MpvEngine } from './mpv-engine';

it('stays idle when a stop passes the answer that the medium is open', async () => {
  const host: Partial<AudioEngine> = {
    async open() {
      void engine.stop();
      return { isLive: false };
    },
    async stop() {},
  };
  const engine: MpvEngine = new MpvEngine({ start: async () => host as AudioEngine });
  await expect(engine.open({ path: 'song.m4a' })).rejects.toMatchObject({ type: 'interrupted' });
  await engine.play();
  expect(engine.state).toEqual({ playing: false, processingState: 'idle' });
});
