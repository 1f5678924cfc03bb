import { isMailAddress } from './mailAddress';

export interface EmailTag {
  /** Unique among the tags of one field. */
  idx: number;
  email: string;
  /** Valid (the empty text), invalid, selected, or being edited. */
  status: '' | 'err' | 'act' | 'edit';
}

export function restingStatus(email: string): '' | 'err' {
  return isMailAddress(email) ? '' : 'err';
}
