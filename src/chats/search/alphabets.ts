/** The spellings of each letter or group of letters, the likeliest first: a cap keeps the earliest. */
export type SpellingTable = ReadonlyMap<string, readonly string[]>;

/** Reads entries such as "ж:zh,j", separated by white space. */
function spellings(entries: string): SpellingTable {
  return new Map(
    entries
      .trim()
      .split(/\s+/)
      .map((entry) => {
        const [key = "", ...forms] = entry.split(/[:,]/);
        return [key, forms];
      }),
  );
}

/** Without ё, э, ь and ъ, which folding has already replaced or removed. */
export const CYRILLIC_TO_LATIN = spellings(`
  а:a б:b в:v г:g д:d е:e,ye ж:zh,j з:z и:i й:y,i,j к:k л:l м:m н:n о:o п:p р:r с:s т:t у:u ф:f
  х:kh,h ц:ts,c ч:ch ш:sh щ:shch,sch ы:y,i ю:yu,iu,ju я:ya,ia,ja
`);

export const LATIN_TO_CYRILLIC = spellings(`
  shch:щ sch:щ,ш dzh:дж zh:ж kh:х ch:ч sh:ш ts:ц ph:ф th:т gh:г ck:к dj:дж
  ya:я yu:ю yo:е ye:е ja:я ju:ю ia:ия,я,иа iu:ию,ю iy:ий yy:ый ay:ай ey:ей oy:ой uy:уй
  a:а b:б c:ц,к,с d:д e:е f:ф g:г h:х i:и j:дж,й,ж k:к l:л m:м n:н o:о p:п q:к r:р s:с t:т u:у
  v:в w:в x:кс y:ы,и,й z:з
`);

export const ARMENIAN_TO_LATIN = spellings(`
  ու:u ա:a բ:b գ:g դ:d ե:e,ye զ:z է:e ը:y,e թ:t ժ:zh ի:i լ:l խ:kh ծ:ts կ:k հ:h ձ:dz ղ:gh ճ:ch
  մ:m յ:y ն:n շ:sh ո:o,vo չ:ch պ:p ջ:j ռ:r ս:s վ:v տ:t ր:r ց:ts ւ:v փ:p ք:k և:ev օ:o ֆ:f
`);

export const LATIN_TO_ARMENIAN = spellings(`
  dz:ձ gh:ղ zh:ժ kh:խ sh:շ ch:չ,ճ ts:ց,ծ ev:և,եվ vo:ո,վո ye:ե
  a:ա b:բ c:ց d:դ e:ե,է f:ֆ g:գ h:հ i:ի j:ջ k:կ,ք l:լ m:մ n:ն o:ո,օ p:պ,փ q:ք r:ր,ռ s:ս t:տ,թ
  u:ու v:վ w:վ x:խ y:յ,ը z:զ
`);

/** The way in which each syllable is usually written, and read back. */
const USUAL_ROMAJI = spellings(`
  kya:きゃ kyu:きゅ kyo:きょ sha:しゃ shu:しゅ sho:しょ cha:ちゃ chu:ちゅ cho:ちょ
  nya:にゃ nyu:にゅ nyo:にょ hya:ひゃ hyu:ひゅ hyo:ひょ mya:みゃ myu:みゅ myo:みょ
  rya:りゃ ryu:りゅ ryo:りょ gya:ぎゃ gyu:ぎゅ gyo:ぎょ bya:びゃ byu:びゅ byo:びょ
  pya:ぴゃ pyu:ぴゅ pyo:ぴょ ja:じゃ ju:じゅ jo:じょ
  a:あ i:い u:う e:え o:お ka:か ki:き ku:く ke:け ko:こ sa:さ shi:し su:す se:せ so:そ
  ta:た chi:ち tsu:つ te:て to:と na:な ni:に nu:ぬ ne:ね no:の ha:は hi:ひ fu:ふ he:へ ho:ほ
  ma:ま mi:み mu:む me:め mo:も ya:や yu:ゆ yo:よ ra:ら ri:り ru:る re:れ ro:ろ wa:わ wo:を
  ga:が gi:ぎ gu:ぐ ge:げ go:ご za:ざ ji:じ zu:ず ze:ぜ zo:ぞ da:だ de:で do:ど
  ba:ば bi:び bu:ぶ be:べ bo:ぼ pa:ぱ pi:ぴ pu:ぷ pe:ぺ po:ぽ
`);

export const ROMAJI_TO_HIRAGANA: SpellingTable = new Map([
  ...USUAL_ROMAJI,
  ...spellings("si:し ti:ち tu:つ hu:ふ zi:じ la:ら li:り lu:る le:れ lo:ろ"),
]);

export const HIRAGANA_TO_ROMAJI: SpellingTable = new Map([
  ...[...USUAL_ROMAJI].map(([romaji, [kana = ""]]): [string, string[]] => [kana, [romaji]]),
  ...spellings("ん:n ぢ:ji づ:zu"),
]);

/** The same physical keys, position by position. */
export const LATIN_LAYOUT_KEYS = "qwertyuiop[]asdfghjkl;'zxcvbnm,.`";
export const CYRILLIC_LAYOUT_KEYS = "йцукенгшщзхъфывапролджэячсмитьбюё";
