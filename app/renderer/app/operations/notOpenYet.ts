import { zvToast } from '@shared/ui';
import type { OperatorOptions } from './operatorOptions';

/** Stands for an operation that this version doesn't have. */
export function notOpenYet(nodes?: unknown, ...others: unknown[]): void {
  if (Array.isArray(nodes) && nodes.length === 0) return;
  const msg = '该功能暂未开放';
  zvToast.info(msg);
  const options = others.at(-1) as OperatorOptions | undefined;
  options?.failCb?.({ ret: -1, msg });
}
