/*
 * Fills the panel that lists the characters of the library, and puts the chosen one into the
 * scene. Entries() gives names, roles and ranks; AddRow() turns an entry into a row with a picture
 * and a button, and that button runs Place(). Pictures arrive later than the rows and cards, so
 * the initials of the name stand in for them. Place() creates the element, then notes its use and
 * selects it, and reports success or failure with a toast.
 */
#include "app/activity/characters/QueltCharactersPanel.h"

#include "app/activity/characters/PersonPictures.h"
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltCharacters.h"
#include "app/activity/characters/studio/CharactersSection.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/PanelCards.h"
#include "app/making/documents/PictureCard.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

// The text and the tip share a key: "characters.panel.new" has its tip under
// "characters.panel.new.tip". The button keeps its own copy of the action and closes the panel
// before it runs it.
QueltButton& QueltCharactersPanel::AddWay(Node& parent, const std::string& key, const char* icon, Action<> open) {
  return CreatorUI::Button(parent, key, ButtonVariant::Secondary, icon,
                           {this,
                            [this, open] {
                              Close();
                              open();
                            }},
                           ControlSize::Small, key + ".tip");
}

// Relies on the card having a child named "Head".
void QueltCharactersPanel::Build(Node& card) {
  AddWay(*card.Child("Head"), "characters.panel.library", "open_in_new",
         Action<>([] { QueltLibrary::Open(CharacterDef::Kind); }))
      .node()
      .SetIndex(1);  // between the title and the cross
}

void QueltCharactersPanel::BuildFoot(Node& card) {
  AddWay(card, "characters.panel.new", "add", Action<>([] { CharactersSection::StartNew().Forget(); }));
}

int QueltCharactersPanel::Count() { return static_cast<int>(QueltCharacter::Present().size()); }

// An empty list has two reasons: the library has been read and holds nothing, or it is still being
// read.
std::string_view QueltCharactersPanel::EmptyKey() const {
  return QueltCharacters::Library().MineRead() ? "characters.panel.none" : "characters.library.loading";
}

// Characters of this scene come first.
std::vector<CreatorPanel::Entry> QueltCharactersPanel::Entries() {
  std::vector<Entry> entries;
  const auto all = QueltCharacters::Library().Here();
  const int others = static_cast<int>(all.size());
  for (const CharacterDef& character : all) {
    const int place = static_cast<int>(entries.size());
    // Adding the size of the whole list puts all others behind those of this scene, and keeps the
    // order within both groups. Of five characters, the one at place 3 that belongs here gets rank
    // 3, and the one at place 0 that doesn't gets 5 + 0 = 5.
    entries.push_back({.name = character.Name(),
                       .about = character.role.Get(),
                       .rank = QueltOrganizer::BelongsHere(CharacterDef::Kind, character.id) ? place : others + place,
                       .id = character.id});
  }
  return entries;
}

namespace {

// None for bodies that would first have to be downloaded.
FaceDisc::Picture PictureOf(const CharacterDef& character, bool near) {
  // Either a stored thumbnail exists, or the body's file lies under the address of the default
  // avatars. Anything else answers with an empty picture, which callers must test before they use
  // it.
  const bool isHere = !character.thumb.empty() || character.body.File().starts_with(QueltAvatarDefaults::AvatarUrl);
  if (!isHere) return {};
  // Rows show the face from near, cards the wider portrait.
  return near ? PersonPictures::FaceFor(character) : PersonPictures::For(character);
}

// The letters stand only where the picture can't be had: while it comes, they would flicker.
Task<> ShowPicture(Ref<Image> picture, FaceDisc::Picture take, Ref<Node> letters) {
  letters->SetActive(false);
  const Own<Sprite> sprite = co_await take();
  // The row or card may have been removed during the wait, so both references are tested again. If
  // no picture came, the letters return for good.
  if (!sprite && letters) letters->SetActive(true);
  if (sprite && picture) picture->SetSprite(sprite).SetColor({1, 1, 1, 1});
}

}  // namespace

void QueltCharactersPanel::AddPicture(Node& parent, const CharacterDef& character, float size) {
  Box& letters = CreatorUI::Initials(parent, character.Name(), size);
  Factory::Size(letters, size, size, 0, 0).SetMinWidth(size);
  // The disc is laid on the letters, so they remain where there is no picture to take.
  if (const FaceDisc::Picture take = PictureOf(character, true)) FaceDisc::Add(letters, size).Show(take);
}

void QueltCharactersPanel::FillPicture(const PictureCard& card, const CharacterDef& character) {
  constexpr float Size = 76, AboveHead = 6;
  Box& letters = CreatorUI::Initials(card.picture, character.Name(), Size);
  letters.SetAnchors({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({Size, Size});
  const FaceDisc::Picture take = PictureOf(character, false);
  // Leaving here keeps the letters as the picture of the card.
  if (!take) return;
  Image& picture = card.AddImage();
  picture.box().Fill(0, 0, 0, AboveHead);
  ShowPicture(picture, take, letters.node()).Forget();
}

void QueltCharactersPanel::AddRow(Node& list, const Entry& entry) {
  // An entry carries only the id, so the character is looked up again; if the library no longer
  // has it, there is no row.
  const auto character = QueltCharacters::Library().FindHere(entry.id);
  if (!character) return;
  Box& row = ListRow(list, "Character_" + entry.id);
  Factory::Row(row, 10, {8, 8, 6, 6});
  Factory::Size(row, -1, -1, 1).SetMinHeight(60);
  AddPicture(row, *character, 48);
  Box& words = CreatorUI::Column(row, "Words", 0);
  Factory::Size(words, 10, -1, 1);
  const auto line = [&](const std::string& text, TextRole role, ColorRole colour) {
    // A character without a role gets one line instead of an empty second one.
    if (text.empty()) return;
    Label& label = CreatorUI::Words(words, text, role, colour);
    label.SetTags(false).SetOverflow(Overflow::Ellipsis).SetMaxLines(2);
    Factory::Size(label, 10, -1, 1);
  };
  line(entry.name, TextRole::BodyStrong, ColorRole::TextPrimary);
  line(entry.about, TextRole::Caption, ColorRole::TextMuted);
  CreatorUI::Button(row, "characters.panel.place", ButtonVariant::Secondary, "add",
                    {this, [character] { Place(*character).Forget(); }}, ControlSize::Small,
                    "characters.panel.place.tip");
}

// It looks at whoever has placed it.
Task<Ref<RuntimeMadeObject>> QueltCharactersPanel::Place(CharacterDef character) {
  // The spot is taken before the first wait, so it is where the person stood on pressing the
  // button, even if they walk on while the element is created.
  const CreatorEdit::Spot spot = RoomyFloor::NewPerson();
  CharacterPlacement placement;
  placement.libraryId = character.id;
  // Nothing to sit on is there.
  if (QueltAnimations::Sits(character.animations.standing)) placement.pose = CharacterDef().animations.standing;
  // The spot's heading is turned by half a circle, so a heading of 90 degrees gives a character
  // that faces 270.
  Ref<RuntimeMadeObject> made =
      co_await QueltRecords::Create(CharacterPlacement::Block, Record::ToTree(placement, Record::Blocks),
                                    character.Name(), spot.place, Quaternion::Around(Up, spot.heading + 180));
  // Nothing has been noted or selected yet, so a failure leaves only the toast behind.
  if (!made) {
    QueltToasts::ShowKey("characters.placeFailed", ToastKind::Error);
    co_return nullptr;
  }
  // Noted only after the element exists, so that a failed attempt doesn't count as use.
  QueltOrganizer::UsedHere(CharacterDef::Kind, character.id);
  co_await CreatorEdit::SelectNew(made, CharacterPlacement::Block);
  QueltToasts::ShowKey("characters.placed", ToastKind::Success);
  co_return made;
}

}  // namespace Quelt::Creator
