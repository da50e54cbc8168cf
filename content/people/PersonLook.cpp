/*
 * Turns a number into a person's looks, the same ones each time, and brings given measures within
 * bounds. Number mixes two sources: plain sums on the number itself, which keep neighbours apart,
 * and Dice, a small generator started from the number. Rolls are taken one after another, so
 * adding, dropping or moving one changes what follows for people already known by their number.
 * Late choices read earlier ones, as beard and skirt do with the hair.
 */
#include "content/people/PersonLook.h"

namespace {

// NaN and infinity give the middle, since clamp would let NaN through: a height of NaN becomes
// 1.7, one of 3 becomes 2.1.
float Sound(float value, float least, float most) {
  return std::isfinite(value) ? std::clamp(value, least, most) : (least + most) / 2;
}

// Spreads numbers that follow each other over everything there is to choose.
struct Dice {
  uint32_t state;
  uint32_t Roll() {
    // The odd step, wrapping at 32 bits, passes through every state before one returns; the shifts
    // and products then scatter neighbouring states.
    state += 0x9E3779B9u;
    uint32_t x = state;
    x = (x ^ (x >> 16)) * 0x21F0AAADu;
    x = (x ^ (x >> 15)) * 0x735A2D97u;
    return x ^ (x >> 15);
  }
  // The top 24 bits fit a float exactly, so the share stays below 1: a roll of 0x80000000 gives
  // 0.5.
  float Between(float least, float most) { return Lerp(least, most, static_cast<float>(Roll() >> 8) / 16777216.0f); }
  template <size_t Count>
  uint32_t Of(const uint32_t (&values)[Count]) {
    return values[Roll() % Count];
  }
};

}  // namespace

PersonLook PersonLook::Sound() const {
  PersonLook sound = *this;
  // The :: reaches the helper above, which the method's own name hides here. Fields other than
  // these four pass unchanged.
  sound.height = ::Sound(height, 1.3f, 2.1f);
  sound.build = ::Sound(build, -1, 1);
  sound.shoulders = ::Sound(shoulders, -1, 1);
  sound.hips = ::Sound(hips, -1, 1);
  return sound;
}

PersonLook PersonLook::Number(uint32_t number) {
  static constexpr uint32_t skins[] = {0xF7CDAA, 0xF2C9AE, 0xECBC96, 0xDDA57A, 0xC68A5A, 0xB06B38, 0x86481F, 0x643417};
  static constexpr uint32_t hairs[] = {0x1D1310, 0x231512, 0x33201A, 0x4A2A18, 0x683C1B,
                                       0x8A5426, 0xB8752E, 0xD9A648, 0xA84A20, 0x8C8884};
  static constexpr uint32_t irises[] = {0x30180C, 0x522C10, 0x6A4416, 0x24476B, 0x2A5A78, 0x2C5A50};
  static constexpr uint32_t shirts[] = {0x0F9382, 0xEBA91F, 0x4453C4, 0xD0455F, 0xEFE6D6, 0x37393D, 0x2A76BF,
                                        0xE0592A, 0x6B9B37, 0x7B4FA3, 0xF08FA6, 0x1F6F8B, 0xA63D40, 0xBFD7EA};
  static constexpr uint32_t marks[] = {0xE0592A, 0xD8432A, 0xEBA91F, 0x2A76BF, 0x1F2C3F, 0x0F9382};
  static constexpr uint32_t trousers[] = {0x334872, 0x1F2C3F, 0x40362C, 0x8A6434,
                                          0x1B2A4C, 0x5B6470, 0x2F4F4F, 0xB59E7A};
  static constexpr uint32_t shoes[] = {0xF4EFE8, 0xD8322A, 0x2567A8, 0x2B2B2E, 0xEBA91F};
  static constexpr uint32_t wool[] = {0x7D4457, 0x4F7262, 0x96613A, 0x54698F}, cloth[] = {0x2B3F63, 0x4A4B52, 0x74343D};
  Dice dice{number * 2654435761u + 12345};
  PersonLook look;
  // Neighbours in number differ where one looks first: hair and top.
  look.hair = static_cast<Hair>(number % 5);
  // These come with the program, and stored characters look like them: they keep their clothes.
  static constexpr uint32_t known[] = {3, 4, 5, 6, 8, 12, 15, 16, 19, 21, 22, 48, 51, 71, 73, 76, 96, 100};
  static constexpr Top theirs[] = {Plain, Badge, Stripes, Hood, Band, Pocket},
                       tops[] = {Hood, Stripes, Cardigan, Pocket, Plain, Band, Blazer, Hood, Cardigan, Badge, Blazer};
  const bool isKnown = std::ranges::find(known, number) != std::end(known);
  // 8 is known: 56 + 0 + 2 = 58, and 58 % 6 = 4 gives Band. 7 is not, and 7 % 11 = 7 gives Hood.
  look.top = isKnown ? theirs[(number * 7 + number / 9 + 2) % std::size(theirs)] : tops[number % std::size(tops)];
  look.cap = number % 7 == 4;
  look.height = dice.Between(1.50f, 1.92f);
  look.build = dice.Between(-0.8f, 1);
  look.shoulders = dice.Between(-0.8f, 0.9f);
  look.hips = dice.Between(-0.6f, 0.8f);
  look.longSleeves = dice.Roll() % 4 == 0;
  look.skin = Color::Hex(skins[(number * 3 + dice.Roll() % 2) % std::size(skins)]);
  look.hairColor = Color::Hex(dice.Of(hairs));
  look.iris = Color::Hex(dice.Of(irises));
  // 5 and 14 share no factor, so 14 numbers in a row pick 14 different colours here.
  look.shirt = Color::Hex(shirts[number * 5 % std::size(shirts)]);
  if (look.top == Cardigan) look.shirt = Color::Hex(wool[number / 2 % std::size(wool)]);
  if (look.top == Blazer) look.shirt = Color::Hex(cloth[number / 2 % std::size(cloth)]);
  look.trim = Color::Hex(0xF2EBDF);
  look.mark = Color::Hex(dice.Of(marks));
  // A mark in the shirt's own colour would vanish. None of the lists for shirts, wool or cloth
  // holds this one.
  if (look.mark == look.shirt) look.mark = Color::Hex(0x1F2C3F);
  look.trousers = Color::Hex(dice.Of(trousers));
  look.shoes = Color::Hex(dice.Of(shoes));
  look.capColor = Color::Hex(dice.Of(marks));
  // Rolled for its step alone: without it age, beard, glasses and skirt would come from other
  // rolls.
  dice.Roll();
  // Those who come with the program, and those who meet in its lessons, differ in two of these at least.
  look.head = static_cast<Head>(number * 21 / 10 % 4);
  if (look.head == Square && (look.hair == Bob || look.hair == Bun)) look.head = Heart;
  look.eyes = static_cast<Eyes>(number * 14 / 9 % 4);
  look.nose = static_cast<Nose>(number * 23 / 7 % 4);
  look.brows = static_cast<Brows>(number * 7 / 6 % 4);
  // These two stand side by side where one chooses a character: 3 has the bun.
  if (number == 8) {
    // 8 would get the bun and Tall eyes just as 3 does, since 8 % 5 is 3 and 8 * 14 / 9 % 4 is 0.
    look.hair = Curls;
    look.eyes = Almond;
  }
  constexpr uint32_t Grey = 0x8C8884;
  // Grey hair settles the age without a roll, so for these people the rolls below come one step
  // earlier.
  look.age = look.hairColor == Color::Hex(Grey) ? Old : dice.Roll() % 3 ? Grown : Young;
  // Years show in what one wears, too.
  if (look.age == Young) return look;
  // The young have left with the defaults: shaven, without glasses or skirt.
  const uint32_t shaves = dice.Roll() % 4;
  if (look.hair == Short || look.hair == Sweep) look.beard = shaves == 0 ? Full : look.age == Old ? Moustache : Shaven;
  look.glasses = dice.Roll() % 5 < (look.age == Old ? 4 : 1);
  const uint32_t dresses = dice.Roll();
  // One roll serves several choices through different bits: this takes bit 10, the lines below the
  // lowest ones.
  look.skirt = look.hair != Short && look.hair != Sweep && !look.cap && dresses / 1024 % 2;
  // Known people in Stripes, Hood or Pocket get past this: the old change into a Cardigan, about
  // half the grown into a Blazer.
  if (!isKnown || look.top == Plain || look.top == Badge || look.top == Band) return look;
  if (look.age == Old) {
    look.top = Cardigan;
    look.shirt = Color::Hex(wool[dresses % std::size(wool)]);
  } else if (dresses % 2) {
    look.top = Blazer;
    look.shirt = Color::Hex(cloth[dresses / 2 % std::size(cloth)]);
  }
  return look;
}
