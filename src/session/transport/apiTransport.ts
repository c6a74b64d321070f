import type { AnswerOf, GetName, InputOf, MethodName, PostName } from "../../wire/api";
import type { Empty } from "../../wire/method";
import { currentStay } from "../account/stay";
import { afterEarlierChanges } from "./afterEarlierChanges";
import { apiClient } from "./apiClient";
import { untilAnswered } from "./untilAnswered";

export interface ApiResponse<Answer> {
  /** 304 when `data` comes from the cache. */
  status: number;
  data: Answer;
  headers: Record<string, unknown>;
}

/** The argument may be left out only where the method needs no input. */
type ArgumentOf<Name extends MethodName, Argument> = Empty extends InputOf<Name> ? [Argument?] : [Argument];

/** The path decides the verb, the input and the answer, by the table of `wire/api.ts`. */
export interface ApiTransport {
  get<Name extends GetName>(
    path: `/api/${Name}`,
    ...options: ArgumentOf<Name, { params: InputOf<Name> }>
  ): Promise<ApiResponse<AnswerOf<Name>>>;
  post<Name extends PostName>(
    path: `/api/${Name}`,
    ...body: ArgumentOf<Name, InputOf<Name>>
  ): Promise<ApiResponse<AnswerOf<Name>>>;
  /**
   * For what must not be said to have failed when only the answer was lost. The server has to answer a repeat as it did
   * the first, and the repeat has to change nothing that the user would notice. Changes of one thing wait for each other.
   */
  postUntilAnswered: ApiTransport["post"];
}

/**
 * Its answers count whoever is signed in by then: for what a device asks before anybody is, and for what has to be known
 * even after the sign-out.
 */
export const lastingTransport: ApiTransport = {
  get: (path, ...[options]) => apiClient.get(path, options),
  post: (path, ...[body]) => apiClient.post(path, body),
  postUntilAnswered: (...call) => untilAnswered(() => lastingTransport.post(...call)),
};

/** A call fails when the account that made it has signed out before the answer, so no answer reaches the next one. */
export const apiTransport: ApiTransport = {
  get: (...call) => currentStay().within(lastingTransport.get(...call)),
  post: (...call) => currentStay().within(lastingTransport.post(...call)),
  postUntilAnswered: (path, ...body) =>
    afterEarlierChanges(path, body[0], () => untilAnswered(() => apiTransport.post(path, ...body))),
};
