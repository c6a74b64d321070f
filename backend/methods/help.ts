/*
 * Tells a client, before it has signed in, how to reach this server and how to set itself up.
 * Addresses are built from the origin of the request.
 */
import type { HelpMethods } from "../../src/wire/help";
import { appConfig } from "../accounts/configuration";
import { nothing, object, oneOf, optional, queryInteger, text } from "../core/checks";
import { mapStyleAddresses } from "../maps/maps";
import type { Service } from "./method";

export const helpMethods: Service<keyof HelpMethods> = {
  "help.getConfig": {
    verb: "GET",
    access: "open",
    conditional: true,
    input: nothing,
    // Further endpoints would have to be https.
    run: ({ origin }) => ({ apiEndpoints: [], profileLinkUrl: `${origin}/u/{userName}` }),
  },
  "help.getAppConfig": {
    verb: "GET",
    access: "open",
    conditional: true,
    input: object({
      lang: optional(text),
      country: optional(text),
      platform: oneOf("android", "ios"),
      appVersion: text,
      store: text,
      v: optional(queryInteger),
    }),
    // Later spreads win, so a key from appConfig replaces shareUrl or a map address of the same
    // name.
    run: ({ backend, origin }) => ({
      config: { shareUrl: origin, ...mapStyleAddresses(backend, origin), ...appConfig(backend) },
    }),
  },
};
