import { SIGN_IN_ENDED, SIGN_IN_UNSURE } from "../lib/net/account-change";

/** The two ways out of the page. A test replaces them, or it would end there. */
export const leaving = {
  /** The answer to an own new password or login has not come, and with it this device's new cookie. */
  isSignInUnsure: false,
  forLogin: () => location.replace(`/login?${leaving.isSignInUnsure ? SIGN_IN_UNSURE : SIGN_IN_ENDED}`),
  reload: () => location.reload(),
};
