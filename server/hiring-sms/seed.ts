// The provider answers, but no test has been delivered and the automation is off: nothing is sent unasked.
import type { SmsCitySettings } from "../../contracts/hiring-sms";
import type { City } from "../ground/world";
import type { Provider, SmsNetwork } from "./records";

const NAMING = "Tarkel";

export function seedNetwork(): SmsNetwork {
  return {
    enabled: false,
    notifyOwner: true,
    naming: NAMING,
    lowBalanceRub: 300,
    tokenRevision: 1,
    confirmationTemplate: "{имя}, ждём вас {дата} в {время}. Тел. {телефон_менеджера}",
    reminderTemplate: "{имя}, собеседование в {время}. Тел. {телефон_менеджера}",
  };
}

export function seedProvider(): Provider {
  // This must equal what senderOf builds from the seeded network, its token count and then its
  // name, or the API would show as not ready from the start.
  return { answered: `1 ${NAMING}`, tested: "", balance: 1250 };
}

export function seedCitySms({ seed }: City): SmsCitySettings {
  // Cities from the third on have no manager. The empty name then makes the phone empty as well,
  // so isConfigured is false for them. The first city gets +7 900 555-00-01.
  const managerName = ["Марина", "Олег"][seed.index] ?? "";
  return {
    enabled: seed.index === 0,
    managerName,
    managerPhone: managerName && `+7 900 555-00-0${seed.index + 1}`,
    confirmationEnabled: true,
    reminderEnabled: true,
    reminderMinutes: 120,
    confirmationTemplate: "",
    reminderTemplate: "",
  };
}
