/*
 * Fills the lines of a detail view and hides those that have nothing to say. Line joins a
 * translated caption with its value and leaves showing or hiding to Said, while Plain and Tags
 * only tidy a text.
 */
#include "app/entry/home/DetailLines.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/widgets/LabelLinkHandler.h"
#include "base/Text.h"
#include "engine/scene/Node.h"

using Quelt::UI::QueltLoc;

void DetailLines::Said(Label* label, std::string_view words) {
  if (!label) return;
  label->SetText(words);
  // A parent with exactly two children is taken for the line's own row and hidden whole; otherwise
  // only the label is.
  Node* row = label->node().parent();
  (row && row->children().size() == 2 ? *row : label->node()).SetActive(!words.empty());
}

void DetailLines::Line(Label* label, std::string_view labelKey, const std::string& words) {
  if (!label) return;
  auto* links = label->node().Get<LabelLinkHandler>();
  // Links are markup. What people wrote is none: nothing begins with a sign that has a gap behind it.
  label->SetTags(links != nullptr);
  // Empty words skip the caption, so that Said hides the line.
  Said(label, words.empty() ? "" : Labelled(labelKey, links ? Text::Replace(words, "<", "<\u200b") : words));
  if (links) links->UpdateLinks();
}

std::string DetailLines::Labelled(std::string_view labelKey, std::string_view value) {
  return QueltLoc::Get("common.labelValue", {QueltLoc::Get(labelKey), std::string(value)});
}

std::string DetailLines::Plain(std::string_view text) {
  // The shortest match counts: "<b>Hi</b>" gives "Hi", where a greedy one would leave nothing.
  static const Pattern tags("<.*?>");
  return Text::Trim(tags.Replace(text, ""));
}

std::string DetailLines::Tags(std::string_view stored) {
  static const Pattern comma("\\s*,\\s*");
  return Text::Trim(comma.Replace(stored, ", "));
}
