import type { SafeAnswer, SafeQuestion } from '@protocol';

const groups = [
  [
    '你小学班主任的名字是？',
    '你童年最好的朋友叫什么？',
    '你第一只宠物的名字是？',
    '你小时候的绰号是？',
  ],
  [
    '你第一次独自旅行去了哪里？',
    '你最喜欢的一本书是？',
    '你第一份工作的单位是？',
    '你最拿手的一道菜是？',
  ],
];

/** Users' choices are stored by these ids: a question may be added to a group, never taken out. */
export const catalogue: SafeQuestion[] = groups.flatMap((questions, group) =>
  questions.map((question, place) => ({
    ques_id: 100 * (group + 1) + place + 1,
    step_id: group + 1,
    question,
  })),
);

/** One answered question of each group, in their order; nothing for any other list. */
export function answerPair(items: SafeAnswer[] = []): [SafeAnswer, SafeAnswer] | undefined {
  const [first, second] = [1, 2].map((step) =>
    items.find((item) => item.step_id === step && item.answer?.trim() && isInCatalogue(item)),
  );
  return first && second && [first, second];
}

/** Both answers as one secret, so that neither can be guessed alone. */
export function secretOf(pair: SafeAnswer[] = []): string {
  return JSON.stringify(pair.map(({ ques_id, answer }) => [ques_id, answer?.trim()]));
}

function isInCatalogue({ ques_id, step_id }: SafeAnswer): boolean {
  return catalogue.some((entry) => entry.ques_id === ques_id && entry.step_id === step_id);
}
