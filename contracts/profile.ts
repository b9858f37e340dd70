/** The `user` of GET `/api/me`. It chooses what is shown; the server decides what is allowed. */
export interface SignedInProfile {
  id?: string | number;
  uid?: string | number;
  /** "employee" is a photographer; "viewer" and "observer" only read; anything else opens the manager shell. */
  role?: string;
  /** "recruiter", "regional", "head_admin" or empty. */
  access_role?: string;
  /** "denied", "disabled" and "revoked" count as no profile. */
  accessState?: string;
  disabled?: boolean;
  hiring_only?: boolean;
  is_admin?: boolean;
  is_owner?: boolean;
  can_approve?: boolean;
  can_view_all?: boolean;
  can_manage_users?: boolean;
  can_view_regional?: boolean;
  can_view_audit?: boolean | null;
  read_only_admin?: boolean;
  read_only?: boolean;
  ro?: boolean;
  employee_id?: string | number | null;
  emp_id?: string | number | null;
  employeeId?: string | number | null;
  city?: string;
  emp_city?: string;
  /** Of a photographer's own city: the cabinet reads no city list. */
  timezone?: string;
  city_title?: string;
  /** No shift of a photographer's begins there any more. */
  city_archived?: boolean;
  currency_code?: string;
  cities?: string[];
  regional_cities?: string[];
  /** 32 hexadecimal digits. */
  accountId?: string;
  aid?: string;
  actorRef?: string;
  full_name?: string;
  username?: string;
  /** Empty without a photo. */
  avatar_version?: string;
  telegram_user_id?: string | number | null;
  telegramUserId?: string | number | null;
  /** A manager's preview of a photographer's cabinet may write. */
  testWrite?: boolean;
  mustChangePassword?: boolean;
}
