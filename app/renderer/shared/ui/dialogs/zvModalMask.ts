import { holdQuestion } from './comeByItself';

let remove: (() => void) | undefined;

/**
 * Darkens the whole window while a modal web page that belongs to it is open. At most one. `onPress` is for a page
 * that the user may close: it can hide whatever is drawn over it, but not what lies around it.
 */
export const zvModalMask = {
  show(onPress?: () => void): void {
    zvModalMask.close();
    const mask = document.createElement('div');
    mask.className = 'zv-modal-mask';
    Object.assign(mask.style, {
      position: 'fixed',
      inset: '0',
      zIndex: 'var(--zv-layer-dialog)',
      background: 'rgb(0 0 0 / 40%)',
    });
    mask.onclick = onPress ?? null;
    document.body.append(mask);
    const release = holdQuestion(mask);
    remove = () => {
      mask.remove();
      release();
    };
  },
  close(): void {
    remove?.();
    remove = undefined;
  },
};
