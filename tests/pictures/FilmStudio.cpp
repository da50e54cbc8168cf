// How a trainer makes a film: the panel, the editor with each kind of clip, and the windows for cards and narration.
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/CutscenePreview.h"
#include "app/activity/present/studio/PresentPanel.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/space/elements/QueltRecords.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// The card, line and track that Film() names by id: "card1", "line1" and "track1" must stay the
// same in both. Only English words are set.
PresentBlock Pieces() {
  PresentBlock pieces;
  CardDef card;
  card.id = "card1";
  card.over.Set("en", "Tonight");
  card.title.Set("en", "Sunrise");
  card.sub.Set("en", "We open in twenty minutes.");
  pieces.cards.push_back(card);
  NarrationLine line;
  line.id = "line1";
  line.text.Set("en", "It is nine o’clock, and nobody has made coffee.");
  pieces.lines.push_back(line);
  pieces.tracks.push_back({.id = "track1", .name = "Morning", .url = "https://example.org/morning.ogg"});
  return pieces;
}

// Reads a film of 20 seconds from text, then fills in what depends on the room: who acts and where
// the camera stands. The shots last 6, 8 and 6 seconds and so cover the whole length. Call it once
// the characters are there, or the acts go to "nobody".
CutsceneBlock Film() {
  const std::vector<QueltCharacter*> people = QueltCharacter::Present();
  const std::string who = people.empty() ? "nobody" : people.front()->Id();
  const char* film = R"({"name":"First day","length":20,
    "shots":[{"id":"s1","name":"Over the room","len":6,"kind":"ab","next":"blend"},
             {"id":"s2","name":"At the window","at":6,"len":8,"lens":"close"},{"id":"s3","at":14,"len":6,"kind":"path"}],
    "acts":[{"id":"a1","at":1,"len":4.5,"do":"goto"},{"id":"a2","at":6.5,"do":"gesture","value":"anim:wave"},
            {"id":"a3","at":10,"len":6,"do":"pose","value":"stand"}],
    "narration":[{"id":"n1","at":2,"len":4,"line":"line1"}],
    "music":[{"id":"m1","len":20,"cue":{"track":"track1"}}],
    "cards":[{"id":"c1","at":0.5,"len":3.5,"card":"card1"}],
    "fades":[{"id":"f1","len":1},{"id":"f2","at":19,"len":1,"dir":"out"}]})";
  CutsceneBlock block = *Record::Read<CutsceneBlock>(film, Record::Blocks);
  for (ActClip& act : block.acts) act.character = who;
  block.shots[0].from = FilmLanes::View(-2);
  // One view for both, so the first shot ends where the second begins.
  block.shots[0].to = block.shots[1].from = FilmLanes::View(1);
  return block;
}

// Enters the room, starts editing and puts the film in. The pieces go in before the film, whose
// clips refer to them.
bool Edit(Visitor& mila, const char* scene) {
  mila.Row(mila.FindScene(scene)).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Appear()) return false;
  mila.Run(2);
  Picture::Edit(mila);
  mila.Run(2);
  QueltPresent::Change([](PresentBlock& pieces) { pieces = Pieces(); });
  auto made = QueltRecords::Create(QueltCutscene::Kind, Record::ToTree(Film(), Record::Blocks), "First day", {0, 0, 0});
  // A finished request isn't enough: the studio looks the film up by name, so that must work too.
  return mila.Until([&] { return made.Done() && QueltCutscene::Get("First day"); }, 20);
}

void SaveStudio(Visitor& mila, const std::string& name) {
  mila.Run(0.8);
  Picture::Save(mila.stage, "film-studio-" + name);
}

// Needs the film that Edit() made. The end of the names keeps the rounds in two languages from
// overwriting each other.
void ShowWholeStudio(Visitor& mila, const std::string& end) {
  CutsceneEditor::Open(*QueltCutscene::Get("First day"));
  CutsceneEditor& editor = *CutsceneEditor::Current();
  editor.ScrubTo(3.3f);  // within the chosen shot
  SaveStudio(mila, "shot" + end);
  for (const char* clip : {"a1", "m1", "c1", "f1", "n1"}) {
    editor.ShowClip(clip);
    // The card's clip runs from 0.5 to 4 seconds, so 2.5 is well inside it. The string_view makes
    // this compare the letters; two plain pointers would compare addresses.
    if (clip == std::string_view("c1")) editor.ScrubTo(2.5f);
    SaveStudio(mila, clip + end);
  }
  // With no clip chosen, the editor is photographed for the film as a whole.
  editor.Select("");
  SaveStudio(mila, "film" + end);
  CutsceneEditor::Close();
  QueltEditRail::OpenTool(PresentPanel::Tool);
  SaveStudio(mila, "panel" + end);
  PresentWindows::EditCard("card1");
  SaveStudio(mila, "card" + end);
  // Closes the card's window before the line's is opened. The button is found by its key, not its
  // words, so the same step works in French.
  mila.stage.Click(*mila.stage.Find("QueltCardWindow").Find("common.done"));
  PresentWindows::EditLine("line1");
  SaveStudio(mila, "line" + end);
  mila.stage.Click(*mila.stage.Find("QueltLineWindow").Find("common.done"));
}

}  // namespace

PICTURE("film-studio") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  // The cast drops the number that puts returns, as nothing may be returned here.
  if (!Edit(mila, "The film of the month")) return (void)std::puts("  no film to edit");
  ShowWholeStudio(mila, "");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  // The same film is opened again, so the editor is built anew after the change of language.
  ShowWholeStudio(mila, "-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
}
