#include "app/interface/kit/QueltChatWords.h"

#include "app/interface/kit/QueltTheme.h"
#include "base/Text.h"
#include "engine/interface/text/RightToLeft.h"

namespace Quelt::UI {

void QueltChatWords::Typed(Label* label, std::string_view text) {
  if (label) label->SetTags(false).SetText(text);
}

// A space without width keeps the text from ending the stretch in which tags aren't read.
std::string QueltChatWords::Plain(std::string_view typed) {
  static const Pattern end("(</no)(parse>)", Pattern::Ignored);
  if (typed.empty()) return {};
  std::string kept =
      end.Replace(typed, [](const Pattern::Match& match) { return match.groups[1] + "\u200B" + match.groups[2]; });
  return "<noparse>" + std::move(kept) + "</noparse>";
}

std::string QueltChatWords::Heading(std::string_view sender) {
  const QueltTheme* theme = QueltThemes::Current();
  const Color accent = theme ? theme->Resolve(ColorRole::Accent) : QueltTheme::Hex("#22D3EE");
  return "<size=85%><b><color=" + QueltTheme::ToHex(accent) + ">" + std::string(sender) + "</color></b></size>\n";
}

void QueltChatWords::Message(Label* label, std::string_view sender, std::string_view typed) {
  if (!label) return;
  label->SetTags(true).SetText(sender.empty() ? Plain(typed) : FromSomebody(sender, Plain(typed)));
}

bool QueltChatWords::ReadsRightToLeft(std::string_view typed) { return RightToLeft::Begins(typed); }

}  // namespace Quelt::UI
