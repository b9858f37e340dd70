import { isAdministrator, isNetworkObserver, type Right } from "../ground/rights";

/** Whoever sees the settings' cities or rates: they ask unprompted. */
export const seesRates: Right = (account) =>
  isAdministrator(account) || account.rights.can_manage_users === true || isNetworkObserver(account);
export const managesRates: Right = ({ rights }) => rights.can_manage_users === true && !rights.read_only_admin;
