/** Any JSON reply before it is parsed into its own type. */
export interface Reply {
  ok?: boolean;
  /** In Russian, for the person. */
  error?: string;
  code?: string;
  errorCode?: string;
  /** No readable answer came: the request may or may not have been applied. */
  receiptUnknown?: boolean;
  [field: string]: unknown;
}
