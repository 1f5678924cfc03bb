import type { JsonEnvelope, SdkReadbale } from '@bridge';

/** Each answer of a list that comes as JSON text, as the record that the text holds. */
export function unwrapped<Value>(answers: SdkReadbale<JsonEnvelope<Value>>): SdkReadbale<Value> {
  return {
    then(received, failed) {
      return answers.then((answer) => {
        let value: Value;
        try {
          value = answer.needParse ? (JSON.parse(answer.str) as Value) : (answer as Value);
        } catch {
          return failed?.({ ret: -1, msg: '列表加载失败' });
        }
        received(value);
      }, failed);
    },
  };
}
