import type { JsonEnvelope, SdkReadbale } from '@bridge';

/** Each answer of a list that comes as JSON text, as the record that the text holds. */
export function unwrapped<Value>(answers: SdkReadbale<JsonEnvelope<Value>>): SdkReadbale<Value> {
  return mapAnswers(answers, (answer) =>
    answer.needParse ? (JSON.parse(answer.str) as Value) : (answer as Value),
  );
}

/** Reads each answer of a list that may answer twice. */
export function mapAnswers<Answer, Value>(
  answers: SdkReadbale<Answer>,
  read: (answer: Answer) => Value,
): SdkReadbale<Value> {
  return {
    then: (received, failed) =>
      answers.then((answer) => {
        let value: Value;
        try {
          value = read(answer);
        } catch (error) {
          console.error(error);
          return failed?.({ ret: -1, msg: '列表加载失败' });
        }
        received(value);
      }, failed),
  };
}
