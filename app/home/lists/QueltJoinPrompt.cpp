/*
 * Shows one card over the screen that holds an action back until the user agrees to it. Show makes
 * the overlay on first use, stores the space and hands the action to Present, which fills the card
 * and fades it in. From there Accept runs the action and Cancel drops it, and both close through
 * Dismiss. The same widgets serve each space in turn, so whatever differs between spaces has to be
 * set in Present, not in Build.
 */
#include "app/home/lists/QueltJoinPrompt.h"

#include "app/home/lists/spaces/QueltSpaceCatalog.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltFormNavigation.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

void QueltJoinPrompt::Show(const Own<QueltSpaceScene>& space, Action<> join) {
  if (!space || !join) return;
  // The space has to be stored before Present, which reads it from `space_`.
  Ensure().space_ = space;
  instance_->Present(std::move(join));
}

QueltJoinPrompt& QueltJoinPrompt::Ensure() {
  if (!instance_.Get()) {
    Node& root = MakeOverlay("QueltJoinPrompt", 28500).node();
    instance_ = root.Add<QueltJoinPrompt>();
    instance_.Get()->Build();
  }
  return *instance_.Get();
}

void QueltJoinPrompt::Build() {
  constexpr float Highest = 510;  // with a title of two lines
  QueltPhoneSize::On(*node().Get<Canvas>(), {Width, Highest});
  group_ = node().Add<Group>([](Group& group) { group.SetAlpha(0); });
  Image& scrim = QueltDialogFrame::Veil(node(), "Scrim");
  auto& beside = scrim.node().Add<Button>([&](Button& button) {
    button.target = scrim;
    button.tinted = button.forKeys = false;
  });
  // The veil is made before the card and so lies beneath it: a press beside the card cancels.
  beside.clicked.Listen(this, &QueltJoinPrompt::Cancel);

  Box& card = QueltDialogFrame::Card(node(), "Card", {Width, 0});
  Factory::Column(card, 16, {20, 20, 20, 20});
  card_ = card;

  Image& frame = Factory::Panel(card, "Cover", ColorRole::SurfaceSunken, 14);
  Factory::Size(frame, -1, CoverHeight);
  frame.node().Add<ShapeMask>();
  // A space without a picture shows the light of the house: a dark one would look like a hole.
  Box& wall = Factory::Rect(frame, "Placeholder");
  Factory::Stretch(wall);
  Creator::LitStage::Under(wall.node());
  QueltIconSprites::Make(wall, "Icon", "public", 64, Creator::LitStage::Ink);
  // Made after the placeholder in the same frame, so that a picture covers it.
  Box& picture = Factory::Rect(frame, "Image");
  Factory::Stretch(picture);
  cover_ = picture.node().Add<Image>([](Image& image) { image.pointerTarget = false; });
  frame.node().Add<QueltCoverPlaceholder>([&](QueltCoverPlaceholder& keeper) {
    keeper.cover = cover_;
    keeper.mark = wall.node();
  });

  title_ = Factory::Text(card, "Title", TextRole::Subheading);
  title_->SetOverflow(Overflow::Ellipsis).SetMaxLines(2);
  // Makes a row of icon and words, and returns the words; the row itself is their parent.
  auto line = [&](std::string name, char32_t glyph, ColorRole role, std::string_view key) -> Label& {
    Box& row = Factory::Rect(card, std::move(name));
    Factory::Row(row, 8);
    Factory::Size(Factory::Icon(row, "Icon", glyph, 18, role), 20, 20);
    Label& text = Factory::Text(row, "Text", TextRole::BodySmall, key, "", Align::MiddleLeft);
    text.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
    return text;
  };
  platforms_ = line("Platforms", 0xEFC9, ColorRole::TextMuted, "");
  // Keeps the whole row, so that icon and words vanish together for spaces that need no download.
  // Of the platforms only the label is kept, as just its text changes.
  downloadNote_ = *line("Download", 0xE2C0, ColorRole::Accent, "worlds.needsDownload").node().parent();
  BuildActions(card);
  node().SetActive(false);
}

void QueltJoinPrompt::BuildActions(Node& card) {
  Factory::Divider(card);
  Box& actions = Factory::Rect(card, "Actions");
  Factory::Row(actions, 12, {}, Align::MiddleRight);
  QueltButton& cancel =
      Factory::Button(actions, "Cancel", "common.cancel", ButtonVariant::Secondary, ControlSize::Large);
  QueltButton& join =
      Factory::Button(actions, "Join", "worlds.enter", ButtonVariant::Primary, ControlSize::Large, 0xE037);
  Factory::Size(cancel, 160, 52);
  cancel.clicked.Listen(this, &QueltJoinPrompt::Cancel);
  join.clicked.Listen(this, &QueltJoinPrompt::Accept);
  confirm_ = join;
  node().Add<QueltHoldsFocus>([&](QueltHoldsFocus& focus) {
    focus.first = join;
    focus.escape = {this, &QueltJoinPrompt::Cancel};
  });
  node().Add<QueltFormNavigation>([&](QueltFormNavigation& keys) { keys.submitButton = join; });
}

void QueltJoinPrompt::Present(Action<> join) {
  const QueltSpaceScene& space = *space_;
  pending_ = std::move(join);
  QueltChatWords::Typed(title_.Get(), space.Title());
  platforms_->SetText(QueltSpaceCatalog::DescribePlatforms(&space));
  downloadNote_->SetActive(space.isDlc);
  cover_->SetSprite(space.queltImage);
  // As wide as its words in the current language, plus 76 for what surrounds them: words of 200
  // give 276, words of 100 are raised to 220. The upper limit is what the card leaves: 560 less 40
  // of padding, 160 for Cancel and 12 between them is 348.
  Factory::Size(*confirm_, std::clamp(confirm_->label->Preferred().x + 76, 220.0f, 348.0f), 52);
  node().SetActive(true);
  // Dismiss took both away when the card was last closed.
  group_->SetBlocksHits(true);
  group_->SetInteractable(true);
  QueltMotion::FadeIn(group_.Get());
  QueltMotion::Rise(card_.Get(), 18);
}

// The card that was pressed may still be loading the picture.
void QueltJoinPrompt::OnLateFrame() {
  // Looks only while the cover is empty, so a picture that is already shown stays.
  if (space_ && !cover_->sprite() && space_->queltImage) cover_->SetSprite(space_->queltImage);
}

void QueltJoinPrompt::Accept() {
  // The action is taken out and the card dismissed before it runs. If it shows this prompt again,
  // the new action and the new fade are then not undone by the rest of this method.
  Action<> join = std::exchange(pending_, {});
  Dismiss();
  join();
}

void QueltJoinPrompt::Cancel() {
  pending_ = Action<>();
  Dismiss();
}

void QueltJoinPrompt::Dismiss() {
  // Input ends at once, while the card is still fading, so that a second press can't reach its
  // buttons.
  group_->SetBlocksHits(false);
  group_->SetInteractable(false);
  QueltMotion::FadeOut(group_.Get(), true, QueltMotion::Fast());
}

}  // namespace Quelt::UI
