/** A key by which another program would speak to the CRM. Its secret is shown once, to whoever made it. */
export interface ApiToken {
  id: string;
  name: string;
  /** The secret's last letters, to tell two keys apart. */
  ending: string;
  createdAt: string;
  createdBy: string;
}

/** GET `/api/admin/tokens` */
export interface ApiTokensReply {
  ok: true;
  items: ApiToken[];
}

/** POST `/api/admin/tokens` */
export interface ApiTokenReply {
  ok: true;
  item: ApiToken;
  secret: string;
}
