/*
 * Keeps typed words from acting as markup, in one of two ways: a label for these words alone has
 * its tags switched off, and words within markup are wrapped in a stretch where tags aren't read.
 */
#include "app/interface/kit/QueltChatWords.h"

#include "app/interface/kit/QueltPaper.h"
#include "base/Text.h"
#include "engine/interface/text/RightToLeft.h"

namespace Quelt::UI {

void QueltChatWords::Typed(Label* label, std::string_view text) {
  if (label) label->SetTags(false).SetText(text);
}

// A space without width keeps the text from ending the stretch in which tags aren't read.
std::string QueltChatWords::Plain(std::string_view typed) {
  // Two groups, so that the closing tag can be split between them in whatever case it is typed:
  // "a</noparse>b" keeps its letters but no longer closes the stretch.
  static const Pattern end("(</no)(parse>)", Pattern::Ignored);
  if (typed.empty()) return {};
  std::string kept =
      end.Replace(typed, [](const Pattern::Match& match) { return match.groups[1] + "\u200B" + match.groups[2]; });
  return "<noparse>" + std::move(kept) + "</noparse>";
}

void QueltChatWords::Message(Label* label, std::string_view sender, std::string_view typed) {
  if (!label) return;
  std::string heading;
  if (!sender.empty()) {
    const std::string colour = QueltTheme::ToHex(QueltPaper::At(label->node(), ColorRole::Accent));
    heading = "<size=85%><b><color=" + colour + ">" + Plain(sender) + "</color></b></size>\n";
  }
  // Tags are switched on each time, as Typed may have switched them off on the same label.
  label->SetTags(true).SetText(heading + Plain(typed));
}

bool QueltChatWords::ReadsRightToLeft(std::string_view typed) { return RightToLeft::Begins(typed); }

}  // namespace Quelt::UI
