import { BaseService } from './baseService';

interface VerifyOptions {
  /** What the code is for. */
  businessId: number;
  /** 1: by text message. */
  verifyWay: number;
  /** The phone number to which it goes. */
  verifyId: string;
}

/** Codes that prove whose a team's phone number is. */
export class TeamVerifyService extends BaseService {
  fetchVerifyCode(options: VerifyOptions) {
    return this.send('ZyvoTeamVerifyCodeSend', verifyRequest(options));
  }

  /** Resolves when the code is right. */
  checkVerifyCode({ verifyCode, ...options }: VerifyOptions & { verifyCode: string }) {
    const request = { ...verifyRequest(options), verify_code: verifyCode };
    return this.send('ZyvoTeamVerifyCodeCheck', request);
  }
}

function verifyRequest({ businessId, verifyWay, verifyId }: VerifyOptions) {
  return { business_id: businessId, verify_way: verifyWay, verify_id: verifyId };
}
