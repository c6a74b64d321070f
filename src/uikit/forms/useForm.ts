import { useRef, useState } from "react";
import type { TextFieldRef } from "../fields/TextField";

export type FieldErrors<Name extends string> = Partial<Record<Name, string>>;

/** The texts of a form's fields and the errors under them. Typing in a field clears its own error only. */
export function useForm<Name extends string>(initial: Record<Name, string>) {
  const [values, setValues] = useState(initial);
  const [errors, setErrors] = useState<FieldErrors<Name>>({});
  const inputs = useRef(new Map<string, TextFieldRef | null>());
  const focus = (name: string) => inputs.current.get(name)?.focus();

  return {
    values,

    /** What ties a `TextField` to the form. With `next`, its return key moves on to that field. */
    field: (name: Name, next?: Name) => ({
      ref: (input: TextFieldRef | null) => void inputs.current.set(name, input),
      value: values[name],
      error: errors[name],
      onChangeText(text: string) {
        setValues((earlier) => ({ ...earlier, [name]: text }));
        setErrors((earlier) => ({ ...earlier, [name]: undefined }));
      },
      ...(next && { returnKeyType: "next" as const, onSubmitEditing: () => focus(next) }),
    }),

    /** Replaces all errors and leads to the first, which may have scrolled away. True when there is none. */
    check(found: FieldErrors<Name>): boolean {
      setErrors(found);
      const [faulty] = Object.entries(found).find(([, error]) => error) ?? [];
      if (faulty) focus(faulty);
      return faulty === undefined;
    },
  };
}
