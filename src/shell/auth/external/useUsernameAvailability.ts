import { useCallback, useEffect, useRef, useState } from "react";
import { setTimer } from "../../../platform/clock";
import { authApi } from "../../../session/signIn/authApi";
import { USER_NAME_PATTERN } from "../../../wire/constants";

/** "idle": nothing is known, because the name is not well-formed or the check failed. */
export type UsernameAvailability = "idle" | "checking" | "available" | "taken";

/** A pause in typing this long means that the name is finished. */
const TYPING_PAUSE_MS = 400;

interface Check {
  userName: string;
  availability: UsernameAvailability;
}

/** Asks the server whether the name is free once the typing pauses, or on `checkNow`. */
export function useUsernameAvailability(userName: string) {
  const [latest, setLatest] = useState<Check>({ userName: "", availability: "idle" });
  const cancelTimer = useRef(() => {});

  const check = useCallback(async () => {
    if (!USER_NAME_PATTERN.test(userName)) return setLatest({ userName, availability: "idle" });
    const running: Check = { userName, availability: "checking" };
    setLatest(running);
    const availability = await askServer(userName);
    setLatest((newest) => (newest === running ? { userName, availability } : newest));
  }, [userName]);

  useEffect(() => {
    cancelTimer.current = setTimer(() => void check(), TYPING_PAUSE_MS);
    return cancelTimer.current;
  }, [check]);

  function checkNow(): void {
    cancelTimer.current();
    // A click on the button first leaves the field; asking again would disable the button under the pointer.
    if (latest.userName !== userName) void check();
  }

  return { availability: latest.availability, checkNow };
}

function askServer(userName: string): Promise<UsernameAvailability> {
  return authApi.usernameAvailable(userName).then(
    ({ data }) => (data.available ? "available" : "taken"),
    () => "idle",
  );
}
