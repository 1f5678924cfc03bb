import { parseRecord } from '@shared/base/parseRecord';
import { stringCipher } from './stringCipher';
import { fields, text } from './storedValues';
import type { TaskRecord } from './taskRecordService';

/** The record in a form in which no name or path can be read. */
export function sealed({ uniqueId_, bizType_, ...secrets }: TaskRecord): TaskRecord {
  const sealed_ = stringCipher.encrypt(JSON.stringify(secrets));
  return { uniqueId_, bizType_, sealed_ } as TaskRecord;
}

/** The record behind a row; of a damaged one only its key is left. */
export function unsealed(row: TaskRecord): TaskRecord {
  const secrets = text(fields(row).sealed_);
  if (!secrets) return row;
  const { uniqueId_, bizType_ } = row;
  return { ...parseRecord(stringCipher.decrypt(secrets)), uniqueId_, bizType_ };
}
