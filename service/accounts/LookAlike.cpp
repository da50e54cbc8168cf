#include "service/accounts/LookAlike.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/uspoof.h>

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <vector>

#include "base/Text.h"
#include "service/storage/Database.h"

namespace {

const USpoofChecker& Checker() {
  static const std::unique_ptr<USpoofChecker, decltype(&uspoof_close)> checker = [] {
    UErrorCode failure = U_ZERO_ERROR;
    USpoofChecker* opened = uspoof_open(&failure);
    if (U_FAILURE(failure)) throw std::runtime_error("ICU can't compare how names look");
    return std::unique_ptr<USpoofChecker, decltype(&uspoof_close)>(opened, &uspoof_close);
  }();
  return *checker;
}

constexpr UChar32 BlankBraille = 0x2800;

icu::UnicodeString Visible(std::string_view name) {
  const icu::UnicodeString all = icu::UnicodeString::fromUTF8({name.data(), static_cast<int32_t>(name.size())});
  icu::UnicodeString visible;
  for (int32_t i = 0; i < all.length(); i = all.moveIndex32(i, 1)) {
    const UChar32 one = all.char32At(i);
    const int8_t kind = u_charType(one);
    const bool draws = kind != U_CONTROL_CHAR && kind != U_FORMAT_CHAR && kind != U_UNASSIGNED &&
                       kind != U_PRIVATE_USE_CHAR && kind != U_SURROGATE;
    if (draws && !u_hasBinaryProperty(one, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
      visible.append(one == BlankBraille ? UChar32{U' '} : one);
  }
  return visible;
}

// Leaves out what ICU keeps apart and nobody sees: spaces, some of them thinner than a hair, and the dot above an "i"
// that has one already. The small palochka is a stroke, as "l" is.
icu::UnicodeString WithoutTricks(const icu::UnicodeString& text) {
  constexpr UChar32 DotAbove = 0x307, Palochka = 0x4CF;
  icu::UnicodeString seen;
  UChar32 before = 0;
  for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
    const UChar32 one = text.char32At(i);
    const bool isSecondDot = one == DotAbove && u_hasBinaryProperty(before, UCHAR_SOFT_DOTTED);
    if (!isSecondDot && !u_isUWhiteSpace(one)) seen.append(one == Palochka ? UChar32{U'l'} : one);
    before = one;
  }
  return seen;
}

std::string Utf8(const icu::UnicodeString& text) {
  std::string utf8;
  return text.toUTF8String(utf8);
}

}  // namespace

std::string LookAlike::WithoutInvisible(std::string_view name) { return Text::Trim(Utf8(Visible(name))); }

// In small letters, and once more after what looks alike became the same: that may be capital letters again.
std::string LookAlike::Of(std::string_view name) {
  icu::UnicodeString text = icu::UnicodeString::fromUTF8(WithoutInvisible(name));
  for (int round = 0; round < 2; ++round) {
    UErrorCode failure = U_ZERO_ERROR;
    const icu::Normalizer2* small = icu::Normalizer2::getNFKCCasefoldInstance(failure);
    if (U_SUCCESS(failure)) text = WithoutTricks(small->normalize(text, failure));
    icu::UnicodeString skeleton;
    const int32_t most = text.length() * 18 + 1;  // no character looks like more than 18 others in a row
    const int32_t length = uspoof_getSkeleton(&Checker(), 0, text.getBuffer(), text.length(), skeleton.getBuffer(most),
                                              skeleton.getCapacity(), &failure);
    skeleton.releaseBuffer(U_FAILURE(failure) ? 0 : length);
    if (U_FAILURE(failure)) break;
    text = skeleton;
  }
  return Utf8(text);
}

// Only the new name is read in two ways: as "Paul" may be written with a capital I, "Mila" may be all capitals.
bool LookAlike::IsTaken(Database& database, std::string_view name) {
  std::string withL(name);
  std::ranges::replace(withL, 'I', 'l');
  const std::string looks = Of(name), looksWithL = Of(withL);
  return database.Ask("SELECT 1 FROM people WHERE looks IN (?, ?)", looks, looksWithL).Next();
}

void LookAlike::AddMissing(Database& database) {
  std::vector<std::pair<int64_t, std::string>> missing;
  for (Rows rows = database.Ask("SELECT id, username FROM people WHERE looks = ''"); rows.Next();)
    missing.emplace_back(rows.Number(0), Of(rows.Text(1)));
  for (const auto& [person, looks] : missing) database.Run("UPDATE people SET looks = ? WHERE id = ?", looks, person);
}
