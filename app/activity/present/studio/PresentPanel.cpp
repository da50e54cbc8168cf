#include "app/activity/present/studio/PresentPanel.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/PanelCards.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/space/elements/QueltRecords.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

constexpr double LookEvery = 0.4, Patience = 3;       // seconds
constexpr float MusicFade = 1;                        // seconds
constexpr const char* TextPrefix = "present.panel.";  // what its texts begin with

std::vector<QueltCutscene*> Films() {
  std::vector<QueltCutscene*> films = QueltCutscene::Present();
  std::ranges::stable_sort(
      films, [](const QueltCutscene* a, const QueltCutscene* b) { return Text::Order(a->Name(), b->Name()) < 0; });
  return films;
}

MusicCue Cue(const char* action, const std::string& track) {
  MusicCue cue;
  cue.action = action;
  cue.track = track;
  cue.fade = MusicFade;
  return cue;
}

}  // namespace

void PresentPanel::Build(Node& card) {
  CreatorLinks::ToFlow(card, "present.panel.hint");
  CreatorUI::List list = CreatorUI::Scroll(card, "Scroll");
  list.content.node().Get<ColumnLayout>()->SetSpacing(6);
  pieces_ = list.content;
  scroll_ = list.view.node();
}

void PresentPanel::OnFrame() {
  CreatorPanel::OnFrame();
  if (!IsOpen()) {
    nextLook_ = 0;
    return;
  }
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + LookEvery;
  if (std::string now = Signature(); now != *shown_) {
    *shown_ = std::move(now);
    Rebuild();
  }
}

std::string PresentPanel::Signature() const {
  std::string all = std::string(QueltLoc::Language()) + "|" + QueltPresent::MusicNow() + "|";
  for (const QueltCutscene* film : QueltCutscene::Present())
    all += film->Id() + film->Name() + Numbers::Plain(film->block().length) + ",";
  for (const QueltCharacter* character : QueltCharacter::Present()) all += "|" + character->Name();
  return all + "|" + Record::Write(QueltPresent::Editing());
}

void PresentPanel::Rebuild() {
  CreatorUI::Clear(*pieces_);
  AddFilms();
  AddCards();
  AddLines();
  AddTracks();
  Layout::Rebuild(*pieces_);
  FitList(*scroll_, *pieces_);
}

// ---- its sections

void PresentPanel::AddSection(const char* name, const char* add, size_t count, Action<> make) {
  Box& head = CreatorUI::Row(*pieces_, "Section", 8, 42, Align::LowerLeft);
  const std::string title = Text::Upper(QueltLoc::Get(std::string(TextPrefix) + name));
  ::Label& words = CreatorUI::Words(head, count ? title + "  " + std::to_string(count) : title, TextRole::Overline,
                                    ColorRole::TextSecondary);
  Factory::Size(words, -1, 30, 1);
  QueltButton& button =
      CreatorUI::Button(head, std::string(TextPrefix) + add, ButtonVariant::Link, "add", make, ControlSize::Small);
  button.node().name = Text::Upper(std::string_view(add, 1)) + (add + 1);
  if (!count) CreatorUI::Hint(*pieces_, std::string(TextPrefix) + name + ".empty");
}

Node& PresentPanel::ShowRow(const Row& row) {
  Box& card = ListRow(*pieces_, row.name, 40, row.press);
  Factory::Size(CreatorUI::Icon(card, row.icon, 18, ColorRole::TextSecondary), 18, 18, 0);
  ::Label& words = CreatorUI::Words(card, row.words, TextRole::BodySmall);
  words.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(words, -1, 22, 1).SetMinWidth(0);
  if (!row.side.empty()) {
    ::Label& side = CreatorUI::Words(card, row.side, TextRole::Caption, ColorRole::TextMuted);
    side.SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Right, AlignY::Middle);
    Factory::Size(side, 96, 22, 0);
  }
  return card;
}

void PresentPanel::AddFilms() {
  const std::vector<QueltCutscene*> films = Films();
  AddSection("cutscenes", "addCutscene", films.size(), Action<>([] { AddCutscene().Forget(); }));
  for (QueltCutscene* film : films) {
    ShowRow({.name = "Cutscene_" + film->Id(),
             .icon = "movie",
             .words = film->Name(),
             .side = QueltLoc::Get("present.panel.seconds", {Numbers::RoundToInt(film->block().length)}),
             .press = {film, [film] { CutsceneEditor::Open(*film); }}});
  }
}

void PresentPanel::AddCards() {
  const std::vector<CardDef>& cards = QueltPresent::Editing().cards;
  AddSection("cards", "addCard", cards.size(), Action<>([] { PresentWindows::EditCard(PresentWindows::NewCard()); }));
  for (const CardDef& card : cards) {
    ShowRow({.name = "Card_" + card.id,
             .icon = "text_fields_lg",
             .words = card.Name(),
             .side = QueltLoc::Get("present.card.style." + card.style),
             .press = Action<>([id = card.id] { PresentWindows::EditCard(id); })});
  }
}

void PresentPanel::AddLines() {
  const std::vector<NarrationLine>& lines = QueltPresent::Editing().lines;
  AddSection("lines", "addLine", lines.size(), Action<>([] { PresentWindows::EditLine(PresentWindows::NewLine()); }));
  for (const NarrationLine& line : lines) {
    const QueltCharacter* speaker =
        line.speaker == NarrationLine::Narrator ? nullptr : QueltCharacter::Get(line.speaker);
    const bool voiced = std::ranges::any_of(line.sound, [](const auto& voice) { return !voice.second.empty(); });
    ShowRow({.name = "Line_" + line.id,
             .icon = voiced ? "mic" : "forum",
             .words = line.Name(),
             .side = speaker ? speaker->Name() : QueltLoc::Get("present.narrator"),
             .press = Action<>([id = line.id] { PresentWindows::EditLine(id); })});
  }
}

void PresentPanel::AddTracks() {
  const std::vector<MusicTrack>& tracks = QueltPresent::Editing().tracks;
  AddSection("music", "addTrack", tracks.size(), Action<>([] { PresentWindows::AddTrack(); }));
  const std::string now = QueltPresent::MusicNow();
  for (const MusicTrack& track : tracks) {
    const bool plays = track.id == now;
    Node& row = ShowRow({.name = "Track_" + track.id,
                         .icon = "music_note",
                         .words = track.name,
                         .side = plays ? QueltLoc::Get("present.panel.playing") : "",
                         .press = {}});
    CreatorUI::IconButton(row, "Listen", plays ? "stop" : "play_arrow",
                          plays ? "present.track.stop.tip" : "present.track.play.tip",
                          {this, [this, id = track.id, plays] { Listen(id, plays); }}, ControlSize::Small);
    CreatorUI::IconButton(row, "Remove", "delete", "present.track.remove.tip",
                          {this, [this, id = track.id] { RemoveTrack(id); }}, ControlSize::Small);
  }
}

// Everybody in the room hears it.
void PresentPanel::Listen(const std::string& track, bool plays) {
  QueltPresent::Music(Cue(plays ? MusicCue::Stop : MusicCue::Play, track));
  nextLook_ = 0;
}

void PresentPanel::RemoveTrack(const std::string& track) {
  PresentWindows::AskDelete("present.track.delete.ask",
                            {this, [track] {
                               if (QueltPresent::MusicNow() == track) QueltPresent::Music(Cue(MusicCue::Stop, track));
                               QueltPresent::Change([&](PresentBlock& pieces) {
                                 std::erase_if(pieces.tracks, [&](const MusicTrack& one) { return one.id == track; });
                               });
                             }});
}

// ---- a new film

// It begins with what the creator sees, between two fades.
Task<> PresentPanel::AddCutscene() {
  const CreatorEdit::Spot spot = RoomyFloor::NewSpot();
  CutsceneBlock film;
  film.name = NewName("present.cutscene.defaultName", QueltCutscene::Present(), &QueltCutscene::Name);
  film.length = NewFilm;
  ShotClip shot;
  shot.id = "s1";
  shot.len = NewFilm;
  shot.name = QueltLoc::Get("present.shot.defaultName", {1});
  shot.from = FilmLanes::View();
  film.shots.push_back(shot);
  for (const bool out : {false, true}) {
    FadeClip fade;
    fade.id = out ? "f2" : "f1";
    fade.dir = out ? FadeClip::Out : FadeClip::In;
    fade.len = 1;
    fade.at = out ? NewFilm - fade.len : 0;
    film.fades.push_back(fade);
  }
  const std::string name = film.name;
  const Ref<RuntimeMadeObject> made =
      co_await QueltRecords::Create(QueltCutscene::Kind, Record::ToTree(film, Record::Blocks), name, spot.place,
                                    Quaternion::Around(Up, spot.heading));
  if (!made) co_return QueltToasts::ShowKey("zones.createFailed", ToastKind::Error);
  QueltToasts::ShowKey("present.cutscene.added", ToastKind::Success);
  // Its record comes a little later.
  for (const double begun = Clock::RealTime(); made && Clock::RealTime() < begun + Patience; co_await NextFrame()) {
    if (auto* cutscene = made->node().Get<QueltCutscene>()) co_return CutsceneEditor::Open(*cutscene);
  }
}

}  // namespace Quelt::Creator
