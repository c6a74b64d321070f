/*
 * Binds the server calls of the phone verification to a transport that is passed in, and exports
 * the instance that runs on the app's own transport.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";

export function createVerificationApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    getOptions: (phoneNumber: string) => post("/api/account.getPhoneVerificationOptions", { phoneNumber }),
    sendCode: (phoneNumber: string, codeType: string, tier: string) =>
      post("/api/account.sendConfirmPhoneCode", { phoneNumber, codeType, tier }),
    getStatus: (authHash: string) => get("/api/account.getConfirmPhoneStatus", { params: { authHash } }),
    // The authHash ties the code to one attempt. This is the one call here that goes through
    // postUntilAnswered instead of a plain post.
    confirm: (authHash: string, code: string) =>
      postUntilAnswered("/api/account.confirmPhone", { authHash, code }),
  };
}

export const verificationApi = createVerificationApi(apiTransport);
