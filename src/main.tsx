import { createRoot } from 'react-dom/client';
import { App } from './app';
import { BrowserClock } from './platform/browser/browser-clock';
import { browserPage } from './platform/browser/browser-page';
import { connectToHost } from './platform/browser/connect';

const root = createRoot(document.getElementById('root') as HTMLElement);
const connection = await connectToHost({ takeOver: false });
if (connection.kind === 'connected') {
  root.render(<App platform={{ ...connection.host, clock: new BrowserClock(), page: browserPage }} />);
}
