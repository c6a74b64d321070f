import { useAuthStore } from "../../session/account/authStore";
import { UserAvatar } from "../../uikit/UiKit";

interface SharerAvatarProps {
  userId: string;
  name: string;
  size: number;
  ringColor?: string;
}

/** The user is called "You" among the sharers, but keeps the initials and the colour of the own name. */
export function SharerAvatar({ userId, name, ...look }: SharerAvatarProps) {
  const ownName = useAuthStore(({ user }) => (user?.id === userId ? user.displayName : undefined));
  return <UserAvatar userId={userId} name={ownName ?? name} {...look} />;
}
