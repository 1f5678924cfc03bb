import { CommandFailure, coreCodes } from '../coreCodes';

/** Why a sign-in failed. Failures of this side have SDK codes, refusals of the service business codes. */
export class LoginError {
  private readonly code_: number;
  private readonly text_: string;

  constructor(error: unknown) {
    const failure =
      error instanceof CommandFailure ? error : new CommandFailure(coreCodes.unreadableRequest);
    this.code_ = failure.code;
    this.text_ = failure.message;
  }

  GetSdkCode(): number {
    return this.code_ < 0 ? this.code_ : 0;
  }

  GetRelqCode(): number {
    return 0;
  }

  GetBizCode(): number {
    return this.code_ > 0 ? this.code_ : 0;
  }

  GetSdkDesc(): string {
    return this.code_ < 0 ? this.text_ : '';
  }

  GetRelqDesc(): string {
    return '';
  }

  GetBizDesc(): string {
    return this.code_ > 0 ? this.text_ : '';
  }
}
