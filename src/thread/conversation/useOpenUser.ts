/*
 * Leads from a user's id to the screen with that user's card.
 */
import { useMainNavigation } from "../../routes/routes";

export function useOpenUser(): (userId: string) => void {
  const navigation = useMainNavigation();
  return (userId) => navigation.navigate("UserCard", { userId });
}
