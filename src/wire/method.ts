/** A call whose input travels as query parameters; a list is its name repeated. */
export interface Get<Input, Answer> {
  verb: "GET";
  input: Input;
  answer: Answer;
}

/** A call whose input is its JSON body. */
export interface Post<Input, Answer> {
  verb: "POST";
  input: Input;
  answer: Answer;
}

/** No input, or an answer that nobody reads. */
export type Empty = Record<string, never>;

/** The position of the caller's update log after the change. Positions are only compared for equality. */
export interface WithPts {
  pts?: string;
}
