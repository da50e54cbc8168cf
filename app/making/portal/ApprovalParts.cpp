/*
 * Builds small parts for dialogs from CreatorUI: pills, a card with a quotation and a status line.
 * A pill uses one colour twice, in full for its words and at 0.16 alpha for the ground. Status
 * makes its label empty and hidden, and Say later fills it.
 */
#include "app/making/portal/ApprovalParts.h"

#include "app/backend/access/QueltSceneApproval.h"
#include "app/interface/kit/QueltIconSprites.h"

using namespace Quelt::UI;
using Quelt::Approval::QueltSceneApproval;

namespace ApprovalParts {

void TintedPill(Node& parent, std::string_view words, ColorRole role, TextRole text) {
  const Color color = CreatorUI::C(role, {0.5f, 0.5f, 0.5f, 1});
  CreatorUI::Pill(parent, words, CreatorUI::Alpha(color, 0.16f), color, text);
}

void StatePill(Node& parent, std::string_view state, TextRole role) {
  const Color color = CreatorUI::C(QueltSceneApproval::BadgeRole(state), {0.5f, 0.5f, 0.5f, 1});
  Box& pill =
      CreatorUI::Pill(parent, QueltSceneApproval::BadgeWords(state), CreatorUI::Alpha(color, 0.16f), color, role);
  // Pills with another text role than Label have words only.
  if (role != TextRole::Label) return;
  Image& icon = QueltIconSprites::Make(pill, "Icon", QueltSceneApproval::BadgeIcon(state), 16, color);
  QueltUIFactory::Size(icon, 16, 16);
  // The pill already holds its words, so the icon, added later, has to be moved in front of them.
  icon.node().SetIndex(0);
}

void Quote(Node& parent, std::string name, std::string_view titleKey, std::string_view words, bool refusal) {
  Box& card = CreatorUI::Card(parent, std::move(name));
  if (refusal) CreatorUI::Edge(card, CreatorUI::Alpha(CreatorUI::C(ColorRole::Danger), 0.6f), 1);
  CreatorUI::Overline(card, titleKey);
  CreatorUI::Words(card, words, TextRole::Body, refusal ? ColorRole::TextPrimary : ColorRole::TextSecondary)
      .SetWrap(true);
}

Label& Status(Node& parent) {
  Label& status = CreatorUI::Words(parent, "", TextRole::BodySmall);
  status.node().name = "Status";
  status.SetWrap(true);
  status.node().SetActive(false);
  return status;
}

void Say(const Ref<Label>& status, std::string_view words, ColorRole role) {
  if (!status) return;
  status->SetText(words);
  CreatorUI::Tone(*status, role);
  // Empty words hide the line again, so it takes no separate call to clear it.
  status->node().SetActive(!words.empty());
}

}  // namespace ApprovalParts
