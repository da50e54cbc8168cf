/*
 * Builds what zones put on the screen. Greetings and barriers go to `ScreenNews` as a function
 * that fills the plate and a condition for staying, while sound and voice each have a lasting card
 * that `Show` makes, updates or removes. The greeting and the voice card meet in `voice_`: a
 * greeting hides the card while both name the same place.
 */
#include "app/activity/zones/QueltZoneHud.h"

#include "app/activity/zones/QueltZonePresence.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::ScreenNews;

namespace {

constexpr float HandSize = 44, Widest = 440;

void Line(Node& plate, const char* name, TextRole role, ColorRole colour, const std::string& words, Align align) {
  if (words.empty()) return;
  Label& label = Factory::Text(plate, name, role, {}, words, align);
  CreatorUI::Tone(label, colour);
  label.SetTags(false);
}

}  // namespace

// On the plate of a greeting: the card that says with whom one talks there has the same name, and comes after it.
class QueltZoneHud::NamesPlace final : public Component {
 public:
  std::string title;
  // Looks each frame, since the voice may change while the greeting is up. The title may be any
  // part of the words: "Stage" hides a card that says "Talking in Stage".
  void OnFrame() override { Leave(voice_->find(title) == std::string::npos); }
  // Without this the voice card would stay hidden after the greeting has gone.
  void OnDisable() override { Leave(true); }

 private:
  static void Leave(bool shown) {
    if (*voiceCard_) voiceCard_->Get()->node().SetActive(shown);
  }
};

void QueltZoneHud::PlaceTitle(QueltZone& zone, const std::string& title, const std::string& line,
                              const Action<>& shown) {
  if (title.empty() && line.empty()) return;
  ScreenNews::Show(
      ScreenNews::Greeting,
      [title, line, shown](Node& plate) {
        // Called while the plate is filled, so a greeting that is dropped while waiting isn't
        // reported as shown.
        if (shown) shown();
        plate.Need<ColumnLayout>().SetAlign(Align::UpperCenter);
        Line(plate, "Title", TextRole::Title, ColorRole::TextPrimary, title, Align::MiddleCenter);
        Line(plate, "Line", TextRole::Body, ColorRole::TextSecondary, line, Align::MiddleCenter);
        // An empty title is found in any words and would keep the voice card hidden.
        if (!title.empty()) plate.Add<NamesPlace>([&](NamesPlace& made) { made.title = title; });
      },
      [zone = Ref<QueltZone>(&zone)] { return QueltZonePresence::AmIn(zone.Get()); });
}

void QueltZoneHud::Blocked(const std::string& name, const std::string& message, std::function<bool()> isBarred) {
  const std::string words = message.empty() ? QueltLoc::Get("zones.blocked.default") : message;
  const auto fill = [name, words](Node& plate) {
    Box& row = CreatorUI::Row(plate, "Barred", 14);
    const Color warning = UI::QueltPaper::At(plate, ColorRole::Warning);
    Box& hand = CreatorUI::Pill(row, "", warning.WithAlpha(0.18f), warning);
    hand.node().name = "Hand";
    Factory::Size(hand, HandSize, HandSize, 0, 0);
    CreatorUI::Icon(hand, "front_hand", HandSize * 0.55f, ColorRole::Warning);
    Box& column = CreatorUI::Column(row, "Words", 2);
    Factory::Size(column, Widest, -1, 1).SetMinWidth(0);
    Line(column, "Name", TextRole::BodyStrong, ColorRole::TextPrimary, UI::QueltDefaultNames::Show(name),
         Align::MiddleLeft);
    Line(column, "Message", TextRole::Body, ColorRole::TextSecondary, words, Align::MiddleLeft);
  };
  ScreenNews::Show(ScreenNews::Barred, fill, std::move(isBarred));
}

// Empty words remove the card, the first words make it, and later ones change its label in place.
void QueltZoneHud::Show(PerRun<Ref<UI::ScreenCard>>& card, const char* name, const char* icon, const std::string& words,
                        const std::string& brief) {
  if (words.empty()) {
    if (*card) Destroy(card->Get()->node());
    card = Ref<UI::ScreenCard>();
    return;
  }
  if (!*card) {
    card = Ref<UI::ScreenCard>(&UI::ScreenPlaces::Add(UI::ScreenPlace::Left, name, 10));
    Box& row = CreatorUI::Row((*card)->body(), "Row", 8);
    CreatorUI::Icon(row, icon, 18, ColorRole::TextSecondary);
    CreatorUI::Words(row, "", TextRole::BodySmall).SetTags(false).SetWrap(false);
  }
  // The words are added to the row after the icon, so their label is the last one.
  Label* label = (*card)->body().Find("Row")->AllBelow<Label>().back();
  label->SetText(words);
  (*card)->SetShort(icon, "", brief);
}

void QueltZoneHud::SetAmbient(const std::string& sound) {
  Show(ambientCard_, "ZoneAmbient", "music_note", sound, sound);
}

void QueltZoneHud::SetVoice(const std::string& words, const std::string& name) {
  // The same words still go through if their card has gone, so that it is made again.
  if (*voice_ == words && (words.empty() || *voiceCard_)) return;
  voice_ = words;
  Show(voiceCard_, "ZoneVoice", "mic", words, name);
}

}  // namespace Quelt::Creator
