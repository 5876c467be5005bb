import { Logger } from '../../core/logging/logger';
import { provider } from '../../state/provider';

const log = new Logger('WindowsSmtcHandler');

/** Keeps the place of the Windows media controls, which libmpv's sound does not reach yet. */
export class WindowsSmtcHandler {
  constructor() {
    log.info('WindowsSmtcHandler created');
  }
}

export const windowsSmtcHandlerProvider = provider('windowsSmtcHandler', () => new WindowsSmtcHandler());
