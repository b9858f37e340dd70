/** A device that signs in by fingerprint: one of `keys` in GET `/auth/passkey`. */
export interface PasskeyItem {
  credential_id: string;
  label: string;
  created_at: string;
  /** Empty until its first sign-in. */
  last_used_at: string;
}

/** Who signed in, and from where. */
export interface SignInFacts {
  user_id: string;
  has_avatar: boolean;
  display_name: string;
  username: string;
  user_agent: string;
  ip: string;
}

export interface SecuritySessionItem extends SignInFacts {
  session_id: string;
  /** The session of this very page. */
  current: boolean;
  role: string;
  last_seen_at: string;
}

export interface SecurityLoginItem extends SignInFacts {
  /** The session of this sign-in has ended. */
  revoked: boolean;
  created_at: string;
}
