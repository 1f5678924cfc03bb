import { defineAsyncComponent } from 'vue';
import { openDialog } from '@shared/ui';

export interface HelperOptions {
  /** The section of the feedback page to open. */
  showTarget?: string;
  /** With it, the feedback site is told who asks. */
  userInfo?: { nick_name?: string | null; https_head_img_url?: string | null };
}

const HelperDialog = defineAsyncComponent(() => import('./HelperDialog.vue'));

/** Help and feedback. */
export const zvHelper = {
  show(options: HelperOptions = {}): void {
    const properties = (close: () => void) => ({ ...options, onClose: () => close() });
    openDialog(HelperDialog, properties, { isOfWindow: true });
  },
};
