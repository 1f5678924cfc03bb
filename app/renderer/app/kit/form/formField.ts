import type { InjectionKey } from 'vue';

export interface FormField {
  /** The key of the form's model that it edits. */
  readonly prop: string;
  readonly fieldValue: unknown;
  /** Answers once, with an empty text when the value is valid. An empty trigger asks for every rule. */
  validate(trigger: string, callback: (message: string) => void): void;
}

export interface FieldRule {
  /** When it is checked beside the form's own checks; without one, always. */
  trigger?: 'blur' | 'change';
  message: string;
  accepts(value: unknown): boolean;
}

export type FormModel = Record<string, unknown>;
export type FormRules = Record<string, FieldRule[]>;

export interface FormOfFields {
  readonly model?: FormModel;
  readonly rules?: FormRules;
  send(event: 'form.addField' | 'form.removeField', field: FormField): void;
}

export const formOfFields: InjectionKey<FormOfFields> = Symbol('form');
/** By this an input tells the field around it what happened to it. */
export const validateField: InjectionKey<(trigger: 'blur' | 'change') => void> = Symbol('field');
