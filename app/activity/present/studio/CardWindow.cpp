/*
 * Builds the window that edits one title card, with a live picture of the card beside the fields.
 * The window keeps the card's id, not the card: Card looks it up in the block that is being
 * edited, and Change writes to it there. Show paints the preview, after a stored change as well as
 * from an unsaved copy while someone types. Where a value decides which controls there are, its
 * handler calls Build, and Fill then makes all rows anew. Open sets the id, the language and the
 * room picture before it calls Build, because Fill reads them.
 */
#include "app/activity/present/studio/CardWindow.h"

#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/activity/stage/PresentStage.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/library/CreatorMediaPicker.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/TranslationHint.h"
#include "app/making/saving/SavedLine.h"
#include "base/Text.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/render/Camera.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

constexpr int Order = 29003;
constexpr float LabelWidth = 120;
// Typed seconds are held between Shortest and Longest, so 0.3 becomes 1 and 90 becomes 60. The
// other two serve TryIt alone.
constexpr float Shortest = 1, Longest = 60, TrySeconds = 4, Fading = 0.4f;
// Cards are laid out at this size and scaled down by width alone. Frame therefore has to keep the
// same proportions: 560 / 1920 and 315 / 1080 both give about 0.29, and the tablet's 528 and 297
// both give 0.275.
constexpr Vector2 FullScreen{1920, 1080};
// Windows are narrower on tablets.
Vector2 Frame() { return UI::QueltPhoneSize::IsTablet() ? Vector2{528, 297} : Vector2{560, 315}; }

// Ties a text of the card to its label and its greatest length. AddWords and Show walk the same
// list, so a text added there gets a field and appears in the preview in the right language.
struct CardText {
  const char* key;
  LocText CardDef::* text;
  int longest;
};
constexpr CardText Texts[] = {{"present.card.over", &CardDef::over, 40},
                              {"present.card.titleField", &CardDef::title, 60},
                              {"present.card.sub", &CardDef::sub, 90}};

}  // namespace

void CardWindow::Open(const std::string& card) {
  // An unknown id changes nothing; a window that is already open stays as it is.
  if (!QueltPresent::Editing().Card(card)) return;
  *window_ = Make<CardWindow>();
  CardWindow& window = **window_;
  window.id_ = card;
  window.language_ = QueltLoc::Language();
  window.room_ = RoomBehind();
  window.modal_ = CreatorUI::MakeModal("QueltCardWindow", "present.card.title", 1120, 700, true, Order);
  window.modal_->Closing.Listen(&window, &CardWindow::Close);
  // Only the preview follows a stored change; the fields are left alone, so nobody loses what they
  // are typing. After a deletion there is no card to find and nothing is painted.
  QueltPresent::PiecesChanged->Listen(Action<>(&window, [&window] {
    if (const CardDef* card = window.Card()) window.Show(*card);
  }));
  window.Build();
  window.modal_->Show(true);
}

bool CardWindow::IsOpen() { return *window_ && (*window_)->modal_ && (*window_)->modal_->IsShown(); }

void CardWindow::Close() {
  if (!modal_) return;
  // The member is emptied before hiding, because hiding makes fields save and their handlers run.
  // A handler that calls Build or Close then finds no modal and stops there.
  const Own<CreatorModal> closing = std::exchange(modal_, nullptr);
  closing->Show(false);  // what stands in a field is saved now
}

// Points into the edited block and is null once the card is gone. Fetch it again after a change
// instead of keeping it.
const CardDef* CardWindow::Card() const { return QueltPresent::Editing().Card(id_); }

void CardWindow::Change(const std::function<void(CardDef&)>& change) {
  QueltPresent::Change([&](PresentBlock& pieces) {
    const auto card = std::ranges::find(pieces.cards, id_, &CardDef::id);
    if (card != pieces.cards.end()) change(*card);
  });
}

void CardWindow::Build() {
  // Handlers may still run after Close, when there is no modal left to fill.
  if (modal_) modal_->Refill({this, &CardWindow::Fill});
}

void CardWindow::Fill() {
  const CardDef* card = Card();
  // The card may have been deleted since the last filling; a window without a card closes itself.
  if (!card) return Close();
  Box& two = CreatorUI::Row(*modal_->body, "Two", 24, -1, Align::UpperLeft);
  Box& settings = CreatorUI::Column(two, "Settings", 12);
  Factory::Size(settings, 470, -1, 1);  // phones have room for more

  CreatorUI::Overline(settings, "present.card.style");
  // Both lists follow the order of CardDef::Styles, so the picked position leads straight back to
  // the style.
  std::vector<std::string> keys, tips;
  for (const std::string_view style : CardDef::Styles) {
    keys.push_back("present.card.style." + std::string(style));
    tips.push_back(keys.back() + ".tip");
  }
  CreatorUI::Choice(settings, "Style", {keys.begin(), keys.end()},
                    CreatorLists::PlaceIn(CardDef::Styles, card->style, -1),
                    {this,
                     [this](int picked) {
                       Change([&](CardDef& open) { open.style = CardDef::Styles[static_cast<size_t>(picked)]; });
                     }},
                    {}, {tips.begin(), tips.end()});
  AddWords(settings, *card);
  AddShown(settings, *card);
  AddSound(settings, *card);
  AddPreview(two);
  AddFooter();
  // Has to come last: it paints into the frame that AddPreview has just made.
  Show(*card);
}

void CardWindow::AddWords(Node& column, const CardDef& card) {
  Box& languages = CreatorUI::Row(column, "Languages", 8, 34);
  CreatorUI::Overline(languages, "present.words");
  LanguageRow::Add(languages, language_, {this, [this](const std::string& code) {
                                            language_ = code;
                                            Build();
                                          }});
  for (const CardText& one : Texts) {
    Box& row = CreatorUI::LabelledRow(column, one.key, LabelWidth);
    // Takes its own copy of the language. A field that saves only after another language was
    // picked still writes to the language it was made for.
    const auto write = [text = one.text, language = language_](CardDef& open, const std::string& typed) {
      UI::WriteForAll(open.*text, language, Text::Trim(typed));
    };
    TextField& field = CreatorUI::Field(
        row, "", (card.*one.text).In(language_),
        {this, [this, write](const std::string& typed) { Change([&](CardDef& open) { write(open, typed); }); }});
    TranslationHint::Add(field, card.*one.text, language_);
    field.limit = one.longest;
    // Named after the last part of the key: "present.card.titleField" gives "titleField".
    field.node().name = std::string_view(one.key).substr(std::string_view(one.key).rfind('.') + 1);
    field.changed.Listen(Action<const std::string&>(this, [this, write](const std::string& typed) {
      const CardDef* kept = Card();
      if (!kept) return;
      // Typing alters a copy, so the stored card stays as it was until the field hands over its
      // final text. Only this field's unsaved words are in the copy; the others show what is
      // stored.
      CardDef live = *kept;
      write(live, typed);
      Show(std::move(live));
    }));
  }
}

void CardWindow::AddShown(Node& column, const CardDef& card) {
  CreatorUI::Overline(column, "present.card.shown");
  Box& row = CreatorUI::Row(column, "Shown", 10, 40);
  // The flag serves as the position: false is 0, for seconds, and true is 1, until clicked. The
  // seconds field exists only for the first, hence the Build after a change.
  CreatorUI::Choice(row, "How", {"present.card.forSeconds", "present.card.untilClicked"}, card.untilClicked,
                    {this,
                     [this](int chosen) {
                       Change([&](CardDef& open) { open.untilClicked = chosen == 1; });
                       Build();
                     }},
                    {}, {"", "present.card.untilClicked.tip"});
  if (card.untilClicked) return;
  const auto say = [](float seconds) { return QueltNumbers::Say(seconds, "0.#"); };
  const auto take = [this, say](std::optional<float> typed, std::string& shown) {
    const CardDef* kept = Card();
    if (!kept) return;
    // Without a usable number the stored seconds come back into the field; 75 is stored and shown
    // as 60.
    const float seconds = typed ? std::clamp(*typed, Shortest, Longest) : kept->seconds;
    shown = say(seconds);
    Change([&](CardDef& open) { open.seconds = seconds; });
  };
  FormRows::NumberField(row, say(card.seconds), {this, take}, 80).node().name = "Seconds";
  CreatorUI::Label(row, "present.seconds", TextRole::BodySmall, ColorRole::TextSecondary);
}

void CardWindow::AddSound(Node& column, const CardDef& card) {
  CreatorUI::Overline(column, "present.card.sound");
  Box& row = CreatorUI::Row(column, "Sound", 8, 38);
  // Link and name change together, so a sound never keeps the name of the one before. Build then
  // renews the button's words and adds or drops the button that clears.
  const auto set = [this](const std::string& link, const std::string& name) {
    Change([&](CardDef& open) {
      open.sound = link;
      open.soundName = name;
    });
    Build();
  };
  QueltButton& pick = CreatorUI::Button(
      row, "", ButtonVariant::Secondary, "music_note",
      Action<>([chosen = CreatorMediaPicker::Chosen(this, set)] { CreatorMediaPicker::Pick("AUDIO", chosen); }));
  pick.node().name = "PickSound";
  // Tags are off because the name comes from a media file and should be shown letter by letter. A
  // sound without a name still gets words, so it can be told from no sound.
  pick.label->SetTags(false).SetText(card.sound.empty()       ? QueltLoc::Get("present.card.sound.pick")
                                     : card.soundName.empty() ? QueltLoc::Get("present.track.unnamed")
                                                              : card.soundName);
  if (!card.sound.empty())
    CreatorUI::IconButton(row, "ClearSound", "close", "present.card.sound.clear", {this, [set] { set("", ""); }},
                          ControlSize::Small);
}

void CardWindow::AddPreview(Node& row) {
  Box& column = CreatorUI::Column(row, "Preview", 10);
  Factory::Size(column, Frame().x, -1, 0);
  CreatorUI::Overline(column, "present.preview");
  Box& frame = Factory::Rect(column, "Frame");
  Factory::Size(frame, Frame().x, Frame().y, 0, 0);
  frame.node().Add<Image>().SetColor({0.16f, 0.2f, 0.26f, 1});
  // Cuts off what the card's art draws beyond the frame.
  frame.node().Add<::ClipBox>();
  frame_ = frame.node();
  CreatorUI::Hint(column, "present.card.previewHint");
  CreatorUI::Button(CreatorUI::Row(column, "Try", 0, 44), "present.card.tryIt", ButtonVariant::Secondary, "visibility",
                    {this, &CardWindow::TryIt}, ControlSize::Medium, "present.card.tryIt.tip")
      .node()
      .name = "TryIt";
}

// One picture is enough: nobody looks at the room here.
Own<Texture> CardWindow::RoomBehind() {
  const Camera* eyes = Camera::Main();
  // Without a main camera there is no picture, and the frame's plain colour stands behind the
  // card.
  if (!eyes) return nullptr;
  const auto picture = ::Make<RenderTarget>(static_cast<int>(2 * Frame().x), static_cast<int>(2 * Frame().y));
  // A camera of its own takes the picture, so the main one keeps its target and settings. It lives
  // just for this one Render call.
  Node& place = Scenes::Kept().Add("RoomBehindCard");
  place.SetLocalPose(eyes->node().position(), eyes->node().rotation(), One);
  Camera& eye = place.Add<Camera>([&](Camera& made) {
    made.CopyFrom(*eyes);
    // CopyFrom may bring along overrides of the main camera; they are dropped so that the pose and
    // the frame's aspect decide the picture.
    made.ownView = made.ownProjection = made.ownCulling = std::nullopt;
    made.viewport = {0, 0, 1, 1};
    made.aspect = Frame().x / Frame().y;
    made.layers &= ~Layers::Mask({"UI"});  // in a headset, windows hang in the space
    made.SetTarget(picture);
    made.SetEnabled(false);
  });
  eye.Render();
  DestroyNow(place);
  return picture;
}

void CardWindow::AddFooter() {
  Node& footer = *modal_->footer;
  CreatorUI::DeleteButton(footer, "present.card.delete", {this, &CardWindow::Delete}).node().name = "Delete";
  SavedLine::Add(footer, {.kind = PresentBlock::Block, .entry = id_});
  // Raises Closing instead of calling Close, so this button takes the same way out as the modal
  // itself.
  CreatorUI::Button(footer, "common.done", ButtonVariant::Primary, "check", {this, [this] { modal_->RaiseClosing(); }});
}

void CardWindow::Show(CardDef card) {
  if (!frame_) return;
  for (const CardText& one : Texts) {
    LocText& text = card.*one.text;
    // The card is passed by value because its texts are replaced here. Each keeps only the words
    // of the language being written, whatever language the app runs in; a text without such words
    // stays whole.
    if (const std::string words = text.In(language_); !words.empty()) text = LocText(words);
  }
  CreatorUI::Clear(*frame_);
  // The room goes in before the art, so that the card lies over it.
  if (room_) {
    Box& room = Factory::Rect(*frame_, "Room");
    room.Fill();
    room.node().Add<TextureImage>().SetTexture(room_);
  }
  Box& art = Factory::Rect(*frame_, "Art");
  const float scale = Frame().x / FullScreen.x;
  art.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize(FullScreen);
  art.node().SetLocalScale({scale, scale, 1});
  PresentStage::Art(art, card);
}

// On this device alone, and never waiting for a click.
void CardWindow::TryIt() {
  const CardDef* card = Card();
  if (!card) return;
  // The window stays away a little longer than the card: a card of 6 seconds hides it for 6.4, one
  // that waits for a click is shown for 4 and hides it for 4.4.
  const float seconds = card->untilClicked ? TrySeconds : card->seconds;
  PresentStage::Get().ShowCard(*card, seconds);
  PresentWindows::StepAside(modal_, seconds + Fading).Forget();
}

void CardWindow::Delete() {
  PresentWindows::AskDelete("present.card.delete.ask",
                            {this, [this] {
                               // Closing first lets the fields save while the card still exists.
                               // It gives up the modal, not this object, so id_ can still be read
                               // below.
                               Close();
                               QueltPresent::Change([&](PresentBlock& pieces) {
                                 std::erase_if(pieces.cards, [&](const CardDef& card) { return card.id == id_; });
                               });
                             }});
}

}  // namespace Quelt::Creator
