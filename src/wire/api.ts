// This folder says what client and server send to each other: records, error codes and constants, in one file
// for each service. It imports nothing, and both sides are typed by it.

import type { AccountMethods } from "./account";
import type { AccountProofMethods } from "./accountProof";
import type { AuthMethods } from "./auth";
import type { BackupMethods } from "./backup";
import type { ChatMethods, GroupAvatarMethods, StreakMethods } from "./chat";
import type { ContactsMethods } from "./contacts";
import type { E2eeMethods } from "./e2ee";
import type { HelpMethods } from "./help";
import type { LangpackMethods } from "./langpack";
import type { LinkingMethods } from "./linking";
import type { LiveLocationMethods } from "./location";
import type { MediaMethods } from "./media";
import type { MoodMethods } from "./moods";
import type { PaymentsMethods } from "./payments";
import type { GroupCallMethods, PhoneCallMethods } from "./phone";
import type { PhoneCheckMethods } from "./phoneCheck";
import type { PrimarySwitchMethods } from "./primarySwitch";
import type { ProfileMethods } from "./profile";
import type { ReportMethods } from "./reports";
import type { ServiceMethods } from "./service";
import type { StickersMethods } from "./stickers";
import type { UpdatesMethods } from "./updates";
import type { UsersMethods } from "./users";

/** Every JSON call by its name, which follows "/api/" in its address. Client and backend are both typed by it. */
export interface ApiMethods
  extends AccountMethods,
    AccountProofMethods,
    AuthMethods,
    BackupMethods,
    ChatMethods,
    ContactsMethods,
    E2eeMethods,
    GroupAvatarMethods,
    GroupCallMethods,
    HelpMethods,
    LangpackMethods,
    LiveLocationMethods,
    LinkingMethods,
    MediaMethods,
    MoodMethods,
    PaymentsMethods,
    PhoneCallMethods,
    PrimarySwitchMethods,
    PhoneCheckMethods,
    ProfileMethods,
    ReportMethods,
    ServiceMethods,
    StickersMethods,
    StreakMethods,
    UpdatesMethods,
    UsersMethods {}

export type MethodName = keyof ApiMethods;
export type InputOf<Name extends MethodName> = ApiMethods[Name]["input"];
export type AnswerOf<Name extends MethodName> = ApiMethods[Name]["answer"];

type NameWithVerb<Verb> = {
  [Name in MethodName]: ApiMethods[Name]["verb"] extends Verb ? Name : never;
}[MethodName];

export type GetName = NameWithVerb<"GET">;
export type PostName = NameWithVerb<"POST">;
