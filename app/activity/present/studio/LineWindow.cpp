#include "app/activity/present/studio/LineWindow.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/activity/voices/VoicedText.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/panels/Halves.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/saving/SavedLine.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int LineOrder = 29003, LongestWords = 400;
constexpr float Highest = 660;
constexpr float LineLabels = 150;
constexpr std::array<std::string_view, 3> Subtitles{NarrationLine::Shown, NarrationLine::Always, NarrationLine::Hidden};

}  // namespace

void LineWindow::Open(const std::string& line) {
  if (!Find(line)) return;
  *window_ = Make<LineWindow>();
  LineWindow& window = **window_;
  window.id_ = line;
  window.language_ = QueltLoc::Language();
  window.modal_ = CreatorUI::MakeModal("QueltLineWindow", "present.line.title", 900, Highest, true, LineOrder);
  window.modal_->Closing.Listen(&window, &LineWindow::Close);
  window.Build();
  window.modal_->Show(true);
}

bool LineWindow::IsOpen() { return *window_ && (*window_)->modal_ && (*window_)->modal_->IsShown(); }

void LineWindow::Close() {
  if (!modal_) return;
  const Own<CreatorModal> closing = std::exchange(modal_, nullptr);
  Voices().StopRecording();
  closing->Show(false);  // what stands in a field is saved now
}

// It outlives the window: a voice on its way still reaches its line.
VoiceHost& LineWindow::Voices() {
  static PerRun<Own<VoiceHost>> voices;
  if (!*voices) {
    *voices = Make<VoiceHost>(VoiceHost::Setup{
        .find = [](const std::string& line) -> const IVoiced* { return Find(line); },
        .change = [](const std::string& line,
                     const VoiceHost::Change& change) { Change(line, [&](NarrationLine& open) { change(open); }); },
        .stem = [] { return std::string("narration"); }});
  }
  return **voices;
}

const NarrationLine* LineWindow::Find(const std::string& id) { return QueltPresent::Editing().Line(id); }

void LineWindow::Change(const std::string& id, const std::function<void(NarrationLine&)>& change) {
  QueltPresent::Change([&](PresentBlock& pieces) {
    const auto line = std::ranges::find(pieces.lines, id, &NarrationLine::id);
    if (line != pieces.lines.end()) change(*line);
  });
}

void LineWindow::Build() {
  if (modal_) modal_->Refill({this, &LineWindow::Fill});
}

void LineWindow::Fill() {
  const NarrationLine* line = Find(id_);
  if (!line) return Close();
  const auto [text, voice] = Halves::In(*modal_->body);
  AddSpeaker(text, *line);
  AddWords(text, voice, *line);
  AddSubtitles(voice, *line);
  AddFooter();
  if (&text != &voice) modal_->Hug(0, Highest);  // beside each other, they are low
}

void LineWindow::AddSpeaker(Node& page, const NarrationLine& line) {
  FormRows::Choices speakers;
  for (const QueltCharacter* character : QueltCharacter::Present()) {
    if (!character->Id().empty()) speakers.emplace_back(character->Id(), character->Name());
  }
  std::ranges::stable_sort(speakers, [](const auto& a, const auto& b) { return Text::Order(a.second, b.second) < 0; });
  speakers.emplace(speakers.begin(), NarrationLine::Narrator, QueltLoc::Get("present.narrator"));
  FormRows(page, LineLabels)
      .Choose("present.line.speaker", speakers, line.speaker,
              {this, [this](const std::string& id) { Change(id_, [&](NarrationLine& open) { open.speaker = id; }); }});
  if (speakers.size() == 1) CreatorUI::Hint(page, "present.line.noCharacters");
}

void LineWindow::AddWords(Node& text, Node& voice, const NarrationLine& line) {
  TextField& words = VoicedText{
      .voices = Voices(),
      .place = id_,
      .text = line.text,
      .language = language_,
      .placeholder = "present.line.words.placeholder",
      .languages = {.codes = LanguageRow::All(),
                    .textKey = "present.words",
                    .voicesKey = "present.line.voice",
                    .choose = {this,
                               [this](const std::string& code) {
                                 language_ = code;
                                 Build();
                               }}},
      .committed = {this, [this, language = language_](const std::string& typed) {
                      Change(id_,
                             [&](NarrationLine& open) { UI::WriteForAll(open.text, language, Text::Trim(typed)); });
                    }}}.Add(text, voice);
  words.limit = LongestWords;
  words.node().name = "Words";
}

void LineWindow::AddSubtitles(Node& page, const NarrationLine& line) {
  FormRows(page, LineLabels)
      .Word("present.line.subtitles", Subtitles, line.subtitles,
            {this, [this](const std::string& subtitles) {
               Change(id_, [&](NarrationLine& open) { open.subtitles = subtitles; });
             }});
}

void LineWindow::AddFooter() {
  Node& footer = *modal_->footer;
  CreatorUI::DeleteButton(footer, "present.line.delete", {this, &LineWindow::Delete}).node().name = "Delete";
  SavedLine::Add(footer, {.kind = PresentBlock::Block, .entry = id_});
  CreatorUI::Button(footer, "present.line.play", ButtonVariant::Secondary, "visibility",
                    {this,
                     [this] {
                       const NarrationLine* line = Find(id_);
                       if (!line) return;
                       QueltPresent::SayHere(*line, true).Forget();
                       // Without a voice there are only its words, in the room.
                       if (std::ranges::none_of(line->sound, [](const auto& voice) { return !voice.second.empty(); }))
                         PresentWindows::StepAside(modal_, QueltPresent::LengthOf(*line)).Forget();
                     }},
                    ControlSize::Medium, "present.line.play.tip")
      .node()
      .name = "Play";
  CreatorUI::Button(footer, "common.done", ButtonVariant::Primary, "check", {this, [this] { modal_->RaiseClosing(); }});
}

void LineWindow::Delete() {
  PresentWindows::AskDelete("present.line.delete.ask",
                            {this, [this] {
                               Close();
                               QueltPresent::Change([&](PresentBlock& pieces) {
                                 std::erase_if(pieces.lines, [&](const NarrationLine& line) { return line.id == id_; });
                               });
                             }});
}

}  // namespace Quelt::Creator
