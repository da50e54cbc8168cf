/*
 * Draws the tab for a character's four constant motions and for its gestures. Build lays out both
 * parts, and after a change BuildSlot or BuildGestures redraws its own part instead of the whole
 * page. A motion that is picked goes into the document through Do, then to the stage, which shows
 * it, and last onto the cards. Pictures arrive later from a task of their own, so a card has to
 * work without one.
 */
#include "app/activity/characters/studio/MotionsPage.h"

#include "app/activity/motions/MotionPicker.h"
#include "app/activity/motions/MotionPictures.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/LitStage.h"
#include "app/making/documents/FollowsDocuments.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

// The pointer to a member lets one BuildSlot read and write all four motions. Walking and running
// are picked from the same category but keep separate ids and members. Handlers hold references to
// these entries, which is sound because the array is static.
const std::array<MotionsPage::Slot, 4> MotionsPage::Slots{
    {{"standing", "standing", &CharacterAnimations::standing, CharacterMotion::Standing},
     {"walking", "walking", &CharacterAnimations::walking, CharacterMotion::Walking},
     {"running", "walking", &CharacterAnimations::running, CharacterMotion::Running},
     {"talking", "talking", &CharacterAnimations::talking, CharacterMotion::Talking}}};

namespace {

// Both texts are taken by value, as the caller's may be gone before the picture is there. The card
// may be rebuilt during the wait, so the image is checked again afterwards.
Task<> ShowPicture(QueltAnimations::Entry entry, std::string look, Ref<Image> into) {
  const Own<Sprite> picture = co_await MotionPictures::Of(std::move(entry), std::move(look));
  if (!picture || !into) co_return;
  into->SetSprite(picture).SetKeepsAspect(true);
  into->SetColor({1, 1, 1, 1});
}

// The smallest width of 0 lets a long name shrink and end in an ellipsis rather than widen its
// card.
void OneLine(Label& label) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(label, -1, 20, 1).SetMinWidth(0);
}

}  // namespace

MotionsPage::MotionsPage(CharacterStudio& studio) : studio_(studio) {
  page_ = studio.window().Page(CharacterStudio::PageWidth, CharacterStudio::Motions);
  // Names and pictures depend on motions that may still be read, so the page is drawn again when
  // documents change.
  FollowsDocuments::On(*page_, {this, &MotionsPage::Rebuild});
}

// A motion of a library is not called missing even when Get has nothing for it; the other ids are,
// if Get doesn't know them.
std::string MotionsPage::NameOf(const std::string& motion) {
  const bool isKnown = QueltAnimations::IsLibrary(motion) || QueltAnimations::Get(motion);
  return isKnown ? QueltAnimations::NameOf(motion) : QueltLoc::Get("characters.anim.missing");
}

void MotionsPage::Build() {
  CreatorUI::Overline(*page_, "characters.anim.base");
  base_ = CreatorUI::Grid(*page_, "Base", {398, 88}, 12);
  for (const Slot& slot : Slots) BuildSlot(slot);
  Box& head = CreatorUI::Row(*page_, "GesturesHead", 8, 36);
  CreatorUI::Overline(head, "characters.anim.gestures");
  CreatorUI::Spring(head);
  QueltButton& add = CreatorUI::Button(head, "characters.anim.addGesture", ButtonVariant::Ghost, "add", {},
                                       ControlSize::Small, "characters.anim.addGesture.tip");
  add.clicked.Listen(this, [this, &add] {
    MotionPicker::Open(
        add.node().Need<Box>(),
        {.category = "gestures", .pick = {this, &MotionsPage::AddGesture}, .look = studio_->character().body.File()});
  });
  gestures_ = CreatorUI::Column(*page_, "Gestures", 10);
  BuildGestures();
}

// An unknown motion leaves the area as a plain plate.
void MotionsPage::AddPicture(Node& area, const std::string& motion, bool closer) {
  const QueltAnimations::Entry entry = QueltAnimations::Get(motion);
  if (!entry) return;
  LitStage::Paint(*area.Get<Image>(), 10);
  Image& picture = Factory::Rect(area, "Art").node().Add<Image>();
  // Transparent until ShowPicture has something to show, else a white rectangle would stand there.
  picture.SetColor({1, 1, 1, 0});
  // Clicks have to reach the button of the card beneath.
  picture.pointerTarget = false;
  CreatorUI::Loose(picture);
  if (closer) {  // head and hands
    area.Add<::ClipBox>();
    // Hung from the upper edge, as wide as the area and as high as it is wide, so the clip cuts
    // off the lower part. In an area of 134 by 92 the picture is 134 high and moved up by 2, which
    // hides 2 at the top and 40 at the bottom.
    picture.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, 2}).SetSizeDelta({0, 0});
    picture.node().Add<AspectFitter>().SetAspect(1).SetMode(AspectFitter::ByWidth);
  } else {
    Factory::Stretch(picture.box(), 2);
  }
  ShowPicture(entry, studio_->character().body.File(), picture).Forget();
}

void MotionsPage::AddSource(Node& parent, const std::string& motion) {
  const QueltAnimations::Entry entry = QueltAnimations::Get(motion);
  const bool isMine = entry && QueltAnimations::IsMine(*entry);
  if (!entry || (entry->IsOfLibrary() && !isMine)) return;  // a colleague's
  const Color colour = CreatorUI::C(isMine ? ColorRole::Info : ColorRole::TextSecondary);
  CreatorUI::Pill(CreatorUI::Row(parent, "Source", 0, 20), QueltLoc::Get(isMine ? "motions.yours" : "motions.builtIn"),
                  colour.WithAlpha(0.16f), colour);
}

// ---- what it does all the time

void MotionsPage::BuildSlot(const Slot& slot) {
  const std::string name = "Slot_" + std::string(slot.id);
  // The old card's index is kept because a new card is added at the end: without it, changing the
  // first slot would move it to the last place. On the first build there is no old card, and -1
  // leaves the order alone.
  Node* old = base_->node().Child(name);
  const int place = old ? old->index() : -1;
  // Gone at once, so that two cards never share the name by which the next build looks for it.
  if (old) DestroyNow(*old);
  const std::string& motion = motions().*slot.motion;
  Box& card = CreatorUI::Card(*base_, name, ColorRole::SurfaceRaised, 12, 0, 0);
  Factory::Row(card, 14, {12, 12, 12, 12});
  if (place >= 0) card.node().SetIndex(place);
  card.node().Add<::Button>().clicked.Listen(this, [this, shows = slot.shows] { studio_->stage().ShowBase(shows); });
  Box& thumb = CreatorUI::Card(card, "Thumb", ColorRole::SurfaceSunken, 10, 0, 0);
  Factory::Size(thumb, 64, 64, 0);
  AddPicture(thumb, motion);
  Box& words = CreatorUI::Column(card, "Words", 2);
  Factory::Size(words, -1, 64, 1).SetMinWidth(0);
  OneLine(CreatorUI::Label(words, "characters.slot." + std::string(slot.id), TextRole::Caption, ColorRole::TextMuted));
  OneLine(CreatorUI::Words(words, NameOf(motion), TextRole::BodyStrong));
  AddSource(words, motion);
  QueltButton& change = CreatorUI::Button(card, "characters.anim.change", ButtonVariant::Secondary, "", {},
                                          ControlSize::Small, "characters.anim.change.tip");
  change.clicked.Listen(this, [this, &slot, &change] {
    MotionPicker::Open(change.node().Need<Box>(), {.category = slot.category,
                                                   .chosen = motions().*slot.motion,
                                                   .pick = {this,
                                                            [this, &slot](const std::string& picked) {
                                                              // Picking the motion that is already set would
                                                              // otherwise record a change that changes nothing.
                                                              if (picked == motions().*slot.motion) return;
                                                              studio_->document().Do([&](CharacterDef& open) {
                                                                open.animations.*slot.motion = picked;
                                                              });
                                                              studio_->stage().ShowBase(slot.shows);
                                                              BuildSlot(slot);
                                                            }},
                                                   .goesOn = true,
                                                   .look = studio_->character().body.File()});
  });
}

// ---- gestures

void MotionsPage::AddGesture(const std::string& motion) {
  // Each gesture is kept once. The cards are named after their motion, and removing works by the
  // motion too, so a second entry could not be told from the first.
  const std::vector<std::string>& known = motions().gestures;
  if (motion.empty() || std::ranges::find(known, motion) != known.end()) return;
  studio_->document().Do([&](CharacterDef& open) { open.animations.gestures.push_back(motion); });
  studio_->stage().Play(motion);
  BuildGestures();
}

void MotionsPage::BuildGestures() {
  CreatorUI::Clear(*gestures_);
  if (motions().gestures.empty()) return (void)CreatorUI::Hint(*gestures_, "characters.anim.noGestures");
  Box& grid = CreatorUI::Grid(*gestures_, "Grid", {154, 162}, 10);
  for (const std::string& motion : motions().gestures) {
    Box& card = CreatorUI::Card(grid, "Gesture_" + motion, ColorRole::SurfaceRaised, 12, 10, 8);
    UI::QueltTooltipTarget::Explain(&card, "characters.anim.gesture.tip");
    // The motion is copied, since the loop's reference points into a list that the next change may
    // move.
    card.node().Add<::Button>().clicked.Listen(this, [this, motion] { studio_->stage().Play(motion); });
    Box& picture = CreatorUI::Card(card, "Picture", ColorRole::SurfaceSunken, 8, 0, 0);
    // The picture gives way to the name, which may need one line or two.
    Factory::Size(picture, -1, 92, 1, 1);  // it takes what the words leave
    AddPicture(picture, motion, true);
    Box& line = CreatorUI::Row(card, "Line", 4);
    Label& name = CreatorUI::Words(line, NameOf(motion), TextRole::BodySmall);
    name.SetTags(false)
        .SetWrap(true)
        .SetLineSpacing(0)  // else there is room for one line
        .SetOverflow(Overflow::Ellipsis)
        .SetMaxLines(2)
        .SetAlign(AlignX::Left, AlignY::Middle);
    Factory::Size(name, -1, -1, 1).SetMinWidth(0);
    CreatorUI::IconButton(
        line, "Remove", "close", "characters.anim.removeGesture.tip",
        {this,
         [this, motion] {
           // Goes by the motion and not by its position, which may have shifted since the card was
           // drawn.
           studio_->document().Do([&](CharacterDef& open) { std::erase(open.animations.gestures, motion); });
           BuildGestures();
         }},
        ControlSize::Small, ButtonVariant::Ghost);
  }
}

}  // namespace Quelt::Creator
