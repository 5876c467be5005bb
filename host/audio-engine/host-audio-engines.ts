import { RpcTarget } from 'capnweb';
import type { AudioEngine, AudioEngines } from '../../src/platform/audio-engine';
import type { FolderAccess } from '../folder-access';

// TEMPORARY, from the lead, so that the others can build: the "audio back ends" helper replaces this whole file.
export class HostAudioEngines extends RpcTarget implements AudioEngines {
  constructor(_file: URL, _access: FolderAccess) {
    super();
  }

  async start(): Promise<AudioEngine> {
    throw new Error('Not there yet');
  }
}
