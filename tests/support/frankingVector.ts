/** Computed apart from this code. A build that stops matching it cannot exchange messages with others. */
export const FRANKING_TEST_VECTOR = {
  key: "AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8=",
  conversationId: "7b1e6c52-3f0a-4d8e-9a41-c25d0e8f6b37",
  msgId: "m-1",
  body: "Привет! 👋",
  attachment:
    '["media",1,"video","blob-1","a2V5","aXY=","c2hh","video/mp4",2048,"blob-2","aXYy","c2hhMg==",512]',
  bodyDigest: "3CiPfi7R1b2h4ZgjAXQFsvamW913jaQ5ieXkN47Ztlg=",
  commitment: "oQEWi8p5FQlWeSYs05lY4pgEVoZZ++EVO+S9RySPhlI=",
  edit: {
    body: "Привет! Вот видео с прогулки 👋",
    bodyDigest: "ocPuMDt43WI/dt3IhsAfmG1sxmRKkJWxrBXJ/wgd0lk=",
    commitment: "SYjSW1UYSx5PYpWE+MYNfZCUsF7zqxaQ7QTOv7TPNrg=",
  },
  emptyBodyDigest: "47DEQpj8HBSa+/TImW+5JCeuQeRkm5NMpJWZG3hSuFU=",
} as const;
