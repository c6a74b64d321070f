/** Whoever is signed in now did not begin the work that failed, so no screen speaks of it. */
export class StayOverError extends Error {
  override readonly name = "StayOverError";
  readonly code = "STAY_OVER";

  constructor() {
    super("The user who began this has signed out.");
  }
}
