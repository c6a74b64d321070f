/** Makes the error with which the transport rejects when the server refuses a call. */
export const apiError = (error: string, params: object = {}) =>
  Object.assign(new Error(error), {
    isAxiosError: true,
    response: { status: 400, data: { error, ...params } },
  });
