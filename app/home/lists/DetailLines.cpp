/*
 * Fills the lines of a list's details and hides those that have nothing to say. Line leaves the
 * key and words in a SpokenLine on the label, which puts them together again when the language
 * changes or the label wakes. Plain, About and Tags only tidy text.
 */
#include "app/home/lists/DetailLines.h"

#include "app/interface/kit/LabelLinkHandler.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"
#include "engine/scene/Node.h"

using Quelt::UI::QueltLoc;

namespace {

// Says its line again in another language.
class SpokenLine final : public Component {
 public:
  std::string key, words;

  void Say() {
    // Empty words leave the old text standing; Line hides it right after.
    if (words.empty()) return;
    auto* links = node().Get<LabelLinkHandler>();
    // Links are markup. What people wrote is none: nothing begins with a sign that has a gap behind it.
    const std::string written = links ? Text::Replace(words, "<", "<\u200b") : words;
    node().Get<Label>()->SetTags(links != nullptr).SetText(key.empty() ? written : QueltLoc::Get(key, {written}));
    if (links) links->UpdateLinks();
  }
  void OnEnable() override {
    QueltLoc::Changed().Listen(this, &SpokenLine::Say);
    Say();
  }
  void OnDisable() override { QueltLoc::Changed().Stop(this); }
};

// With exactly two children, label and caption, the parent row is switched; otherwise just the
// label, so a bigger group stays.
void Show(Label& label, bool shown) {
  Node* row = label.node().parent();
  (row && row->children().size() == 2 ? *row : label.node()).SetActive(shown);
}

}  // namespace

void DetailLines::Said(Label* label, std::string_view words) {
  if (!label) return;
  label->SetText(words);
  Show(*label, !words.empty());
}

void DetailLines::Line(Label* label, std::string_view key, const std::string& words) {
  if (!label) return;
  SpokenLine& line = label->node().Need<SpokenLine>();
  line.key = key;
  line.words = words;
  line.Say();
  Show(*label, !words.empty());
}

std::string DetailLines::Plain(std::string_view text) {
  static const Pattern tags("</?[A-Za-z][^<>]*>");  // "5 < 7 > 3" has none
  return Text::Trim(tags.Replace(text, ""));
}

std::string DetailLines::About(std::string_view text, std::string_view title) {
  // Both are compared without blanks at the ends: "Studio" in bold markup under the title "Studio
  // " gives nothing.
  std::string plain = Plain(text);
  return plain == Text::Trim(title) ? "" : plain;
}

std::string DetailLines::Tags(std::string_view stored) {
  static const Pattern comma("\\s*,\\s*");
  return Text::Trim(comma.Replace(stored, ", "));
}
