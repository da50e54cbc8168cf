/*
 * Puts link markup around the web addresses in the label's text, so that the label can tell which
 * link a click has hit. An http or https link is opened by the system. For other links, the words
 * on show are put together from the laid-out text and sent to the listeners of the shared event.
 */
#include "app/interface/kit/LabelLinkHandler.h"

#include "base/Text.h"
#include "engine/scene/System.h"

void LabelLinkHandler::UpdateLinks() {
  static const Pattern address(R"((https?://\S+))");
  auto* label = node().Get<Label>();
  if (!label) return;
  label->pointerTarget = true;
  label->SetText(address.Replace(label->text(), [](const Pattern::Match& match) {
    return "<u><link=\"" + match.groups[0] + "\">" + match.groups[0] + "</link></u>";
  }));
}

void LabelLinkHandler::OnPointerClick(PointerEvent& event) {
  auto* label = node().Get<Label>();
  auto point = label ? event.PointOn(label->box()) : std::nullopt;
  const std::string* link = point ? label->LinkAt(*point) : nullptr;
  if (!link) return;
  if (link->starts_with("http://") || link->starts_with("https://")) {
    System::OpenLink(*link);
    return;
  }
  const Markup& markup = label->layout().markup();
  std::string words;
  // One link can cover several stretches, for instance where its style changes, so the words of
  // them all are joined. Entries are compared by address, which keeps two links with the same
  // target apart.
  for (size_t i = 0; i < markup.stretches.size(); ++i) {
    int own = markup.stretches[i].look.link;
    if (own < 0 || &markup.links[static_cast<size_t>(own)] != link) continue;
    size_t from = markup.stretches[i].from,
           end = i + 1 < markup.stretches.size() ? markup.stretches[i + 1].from : markup.text.size();
    words += markup.text.substr(from, end - from);
  }
  ClickedOnLink.Get()(words);
}
