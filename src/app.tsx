import { useEffect, useState } from 'react';
import type { Platform } from './platform/platform';

export function App({ platform }: { platform: Platform }) {
  const [version, setVersion] = useState('');
  useEffect(() => {
    void platform.system.information().then((information) => setVersion(information.version));
  }, [platform]);
  return (
    <main>
      <h1>QOR</h1>
      <p>{version}</p>
    </main>
  );
}
