import { plainPhoneNumber } from '@base/plainPhoneNumber';
import type { SafeAnswer, SafeStrategy } from '@protocol';
import { VerifyType } from '@protocol/verifyTypes';
import { isMail, isPhone } from './entryRules';

/** The ways to recover the password, in the order of preference. */
export const MODES = ['telphone', 'mail', 'question'] as const;

export type Mode = (typeof MODES)[number];
export type CodeMode = Exclude<Mode, 'question'>;

/** `receiver` turns what was entered into what the service knows. */
export const channels = {
  telphone: {
    type: VerifyType.phone,
    label: '手机号',
    codeLabel: '短信验证码',
    receiver: plainPhoneNumber,
    accepts: isPhone,
  },
  mail: {
    type: VerifyType.mail,
    label: '邮箱地址',
    codeLabel: '邮箱验证码',
    receiver: (entry: string) => entry,
    accepts: isMail,
  },
};

/** What the steps of a dialog have reported, or what is stored. One code serves phone and mail. */
export interface MethodInput {
  telphone: string;
  mail: string;
  verifyCode: string;
  question: SafeAnswer[];
}

export function storedInput(strategy: SafeStrategy | null): MethodInput {
  return {
    telphone: strategy?.phone_item?.verify_id ?? '',
    mail: strategy?.mail_item?.verify_id ?? '',
    verifyCode: '',
    question: strategy?.items ?? [],
  };
}

export function isComplete(mode: Mode | '', input: MethodInput): boolean {
  if (mode !== 'question') return Boolean(mode && input[mode] && input.verifyCode);
  return input.question.length === 2 && input.question.every(({ answer }) => answer);
}

export function strategyOf(mode: Mode, input: MethodInput): SafeStrategy {
  if (mode === 'question') {
    const items = input.question.map((item) => ({ ...item }));
    return { verify_type: VerifyType.questions, items };
  }
  const item = { verify_id: input[mode], verify_code: input.verifyCode };
  const member = mode === 'mail' ? { mail_item: item } : { phone_item: item };
  return { verify_type: channels[mode].type, ...member };
}

/** Each stored method, as far as onlookers may see it. */
export function maskedMethods({ telphone, mail, question }: MethodInput): Record<Mode, string> {
  const [, domain] = mail.split('@');
  return {
    telphone: telphone ? `${telphone.slice(0, 3)}****${telphone.slice(-4)}` : '未设置',
    mail: mail ? `${mail.slice(0, 3)}***@${domain}` : '未设置',
    question: question.length > 0 ? '已设置' : '未设置',
  };
}
