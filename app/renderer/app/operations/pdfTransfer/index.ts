import { inSameEvent } from '@shared/ui';
import { firstOf, type Nodes, type OperatorOptions } from '../operatorOptions';

/** Has the service turn the first item, a PDF, into the kind of document that `payload` names. */
export async function pdfTransfer(nodes: Nodes, options: OperatorOptions): Promise<void> {
  const pdf = firstOf(nodes);
  if (pdf) await (await inSameEvent(import('./convertPdf'))).convertPdf(pdf, options);
}
