import { holdQuestion } from './comeByItself';

let remove: (() => void) | undefined;

/** Darkens the whole window while a modal web page that belongs to it is open. At most one. */
export const zvModalMask = {
  show(): void {
    zvModalMask.close();
    const mask = document.createElement('div');
    mask.className = 'zv-modal-mask';
    Object.assign(mask.style, {
      position: 'fixed',
      inset: '0',
      zIndex: 'var(--zv-layer-dialog)',
      background: 'rgb(0 0 0 / 40%)',
    });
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
