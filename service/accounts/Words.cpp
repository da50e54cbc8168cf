/*
 * Chooses a language for mail texts once, when it is made, and then looks up texts by key. A key
 * without a string in the chosen file comes back as it is.
 */
#include "service/accounts/Words.h"

#include "base/Text.h"
#include "base/data/Assets.h"

Words::Words(std::string_view languages) {
  std::vector<std::string> wanted = Text::Split(languages, ",");
  // English is tried last: "de-AT,fr;q=0.9" gives de, fr, en in that order, without weighing q.
  wanted.push_back(language_);
  for (const std::string& one : wanted) {
    // It becomes a part of a path: two letters, and nothing else.
    std::string code = Text::Lower(Text::Trim(one).substr(0, 2));
    if (code.size() != 2 || code.find_first_not_of("abcdefghijklmnopqrstuvwxyz") != code.npos) continue;
    std::optional<std::string> file = Assets::Read("text/" + code + "/mail.json");
    if (!file) continue;
    language_ = code;
    texts_ = ReadJson(*file).OrDefault();
    return;
  }
}

std::string Words::operator()(std::string_view key) const {
  const Json& text = PartOf(texts_, key);
  return text.is_string() ? text.get<std::string>() : std::string(key);
}
