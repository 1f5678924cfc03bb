import { report } from '@shared/base/report';

/** The action of a menu entry whose clicks are reported under the key. */
export function counted(key: string, action: () => unknown): () => void {
  return () => {
    report.hot(key);
    action();
  };
}
