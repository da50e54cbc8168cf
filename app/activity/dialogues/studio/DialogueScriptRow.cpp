/*
 * Builds and refreshes the rows of a dialogue script. Show sums up what a row draws, apart from
 * the written text, in one string and builds the controls anew only when that string has changed,
 * so the field in which one writes outlasts most edits. The row's kind picks the builder; lines,
 * replies and ends get a text field, whose text and tools Show then brings up to date on each
 * call. Strokes reach the script through the field's check, its submitted event and a key
 * component that compares each frame with the one before. The script's answers to them wait in
 * Later, with a copy of the row's key, until the keys of the frame are read.
 */
#include "app/activity/dialogues/studio/DialogueScriptRow.h"

#include "app/activity/dialogues/studio/DialogueFields.h"
#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueScript.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/voices/QueltVoices.h"
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/making/panels/TranslationHint.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// Shared by the written text and the wording of step rows, so that both read alike.
constexpr float TextSize = 17;
constexpr size_t LongestOutcome = 60;

// Across the row's first line: from the left, and so wide, or up to the right edge. In its middle, if it is lower.
Box& At(Box& box, float left, float width, float height = 0) {
  const float line = DialogueScriptRow::Height(box.node());
  if (height <= 0) height = line;
  const float top = (line - height) / 2;
  // Above zero, width is a real width and the box keeps it. Zero or less means the distance from
  // the right edge, so -60 ends the box 60 before it, however wide the row is.
  if (width > 0)
    return box.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({width, height}).SetAnchoredPosition({left, -top});
  return box.SetAnchors({0, 1}, {1, 1})
      .SetPivot({0, 1})
      .SetOffsetMin({left, -top - height})
      .SetOffsetMax({width, -top});
}

// How high it is: on tablets, fingers have the whole row.
float Pressed(const Node& on) { return UI::QueltPhoneSize::IsTablet() ? DialogueScriptRow::Height(on) : 32; }

// The width goes on to At, so a negative one stretches the label up to that distance from the
// right edge. Whatever doesn't fit is cut with an ellipsis, since these rows don't grow with their
// wording.
Label& Words(Node& parent, std::string_view text, float left, float width, ColorRole role = ColorRole::TextPrimary) {
  Label& label = CreatorUI::Words(parent, text, TextRole::BodySmall, role);
  label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  label.pointerTarget = false;
  At(label.box(), left, width);
  return label;
}

// Port, Open and Heading rows share one name per kind, so a node's name doesn't tell these apart;
// use the row's key for that.
std::string NameOf(const ScriptRow& row) {
  switch (row.kind) {
    case ScriptRow::Line: return "Line_" + row.Key();
    case ScriptRow::Reply: return "Reply_" + row.place.step + "_" + row.place.reply;
    case ScriptRow::Step: return "Step_" + row.place.step;
    case ScriptRow::End: return "End_" + row.place.step;
    case ScriptRow::Port: return "Port";
    case ScriptRow::Goto: return "Goto_" + row.place.step;
    case ScriptRow::Open: return "Open";
    default: return "Heading";
  }
}

// The lines that lead from a choice or a condition to what belongs to it.
class Guides final : public Graphic {
 public:
  // How many levels the row is indented; at 0 nothing is painted.
  int depth = 0;

 protected:
  // One upright line per level, each an Indent further right: a depth of 2 gives lines at 20 and
  // at Indent + 20 from the left edge.
  void Paint(Brush& brush) override {
    const Rect area = box().rect();
    for (int level = 0; level < depth; ++level) {
      const float x = area.x + static_cast<float>(level) * DialogueScriptRow::Indent + 20;
      brush.Fill({x, area.y, 1.5f, area.height}, CreatorUI::C(ColorRole::BorderStrong).WithAlpha(0.55f));
    }
  }
};

}  // namespace

// Adds the gap before asking for the distance between rows and takes it off again, so it is row
// and gap together that keep the distance. If 47 comes back unchanged, the row is 42 high.
float DialogueScriptRow::Height(const Node& on) {
  return UI::QueltFingerSize::Apart(on, 42 + DialogueScript::Gap) - DialogueScript::Gap;
}

float DialogueScriptRow::SpeakerWidth() { return UI::QueltPhoneSize::IsPhone() ? 240 : 214; }  // as its letters

// The script has to be set before Show, which reads the studio through it at once.
DialogueScriptRow& DialogueScriptRow::Build(Node& content, DialogueScript& script, const ScriptRow& row) {
  Box& box = Factory::Rect(content, NameOf(row));
  CreatorUI::Loose(box);
  return box.node().Add<DialogueScriptRow>([&](DialogueScriptRow& made) {
    made.script_ = script;
    made.Show(row);
  });
}

// All that the row shows besides what one writes in it.
std::string DialogueScriptRow::Look() const {
  // What a builder draws and nothing refreshes later has to be part of this string, or the row
  // goes on showing the old state. The written text and an end's outcome stay out: they change
  // with each letter, and a rebuild would take away the field under the caret.
  const DialogueDef& dialogue = script_->studio().dialogue();
  std::string look = std::to_string(row_->kind) + "|" + std::to_string(row_->depth) + "|";
  look += script_->studio().language() + "|";  // in which one writes
  const DialogueNode* node = dialogue.Node(row_->place.step);
  // Without a step, the port is what tells rows apart; a heading, for one, has its words there.
  if (!node) return look + row_->port;
  // Id, kind and name of the speaker all count, so renaming a speaker rebuilds the lines that
  // person says. A line whose speaker isn't found adds nothing here and shows the wording for
  // none.
  if (const DialogueLine* line = row_->kind == ScriptRow::Line ? row_->place.Line(dialogue) : nullptr) {
    const DialogueSpeaker* speaker = dialogue.Speaker(line->speaker);
    return look + (speaker ? speaker->id + speaker->kind + speaker->Name() : "") + "|" + line->mood + "|" +
           line->gesture;
  }
  // The description stands in for the whole condition, so an edit that changes its wording
  // rebuilds the row.
  if (row_->kind == ScriptRow::Step && node->type == DialogueNode::Condition)
    return look + DialogueWording::Describe(dialogue, node->condition);
  if (row_->kind == ScriptRow::Step && node->type == DialogueNode::Action)
    return look + DialogueWording::Describe(dialogue, node->actions);
  // The row shows a summary of the step it leads to, so a change in that step has to reach this
  // row too.
  if (row_->kind == ScriptRow::Goto)
    return look + DialogueWording::Summary(script_->studio().language(), dialogue, *node);
  // The tone colours the chip and the words of an end.
  return look + node->type + node->tone;
}

// Can be called again and again for the same row. The row is stored first, because Look and the
// builders read it from there.
void DialogueScriptRow::Show(const ScriptRow& row) {
  row_ = row;
  const std::string look = Look();
  if (look != look_) {
    look_ = look;
    // The old controls go, and so must the references to them. Kinds without a field leave field_
    // null, which is what ends Show early further down.
    CreatorUI::Clear(node());
    field_ = nullptr;
    tools_ = more_ = nullptr;
    if (row.depth > 0) {
      Box& lines = Factory::Rect(node(), "Guides");
      // Reaches beyond the row by the gap, so that the guides of neighbouring rows meet in one
      // unbroken line.
      lines.Fill(0, -DialogueScript::Gap, 0, 0);
      lines.node().Add<Guides>([&](Guides& guides) {
        guides.depth = row.depth;
        guides.pointerTarget = false;
      });
    }
    switch (row.kind) {
      case ScriptRow::Line: Line(); break;
      case ScriptRow::Reply: Reply(); break;
      case ScriptRow::Step: Step(); break;
      case ScriptRow::End: End(); break;
      case ScriptRow::Port: Port(); break;
      case ScriptRow::Goto: Goto(); break;
      case ScriptRow::Open: Open(); break;
      // Stretches to 8 before the right edge and starts at the far left, whatever the depth.
      case ScriptRow::Heading: At(CreatorUI::Overline(node(), row.port).box(), 0, -8); break;
    }
  }
  // From here on it is about rows in which one writes. A step row has no field and fills its tools
  // in its own builder.
  if (!field_) return;
  const DialogueStudio& studio = script_->studio();
  const LocText* text = row.HasText() ? row.place.Text(studio.dialogue()) : nullptr;
  const DialogueNode* step = studio.dialogue().Node(row.place.step);
  // Rows without a translatable text show the step's outcome instead, which is a single text for
  // all languages.
  const std::string now = text ? text->In(studio.language()) : step ? step->outcome : "";
  // Equal text is left alone, and so are differences made of blanks only. A single space typed
  // into an empty outcome is stored trimmed, as nothing; without the second test, that space would
  // be wiped from the field.
  if (field_->text() != now && !Text::IsBlank(field_->text() + now)) field_->SetQuietly(now);
  if (text) TranslationHint::Add(*field_, *text, studio.language());
  // Runs even if the look is unchanged, because recording, playing time and points aren't part of
  // it.
  ShowTools();
}

// ---- text that is written in place

TextField& DialogueScriptRow::Field(float left, float right, std::string_view placeholderKey) {
  // The frame around the row in which one writes. It stays hidden until Mark shows it, and starts
  // at the row's indentation rather than at the text, so it takes in the speaker or the chip as
  // well.
  Image& edge = Factory::Outline(node(), "Edge", ColorRole::Accent, 10, 1);
  Factory::Stretch(edge.box());
  edge.box().SetOffsetMin({Left() - 8, 0});
  edge.pointerTarget = false;
  edge.node().SetActive(false);
  edge_ = edge;

  Box& box = Factory::Rect(node(), "Text");
  // Tied to all four edges, so the field grows with the row. Here right is a positive distance
  // from the edge, unlike the width that At takes.
  box.SetAnchors({0, 0}, {1, 1}).SetOffsetMin({left, 0}).SetOffsetMax({-right, 0});
  box.node().Add<Image>([](Image& area) { area.SetColor({0, 0, 0, 0}); });
  Box& view = Factory::Rect(box, "View");
  Factory::Stretch(view);
  const auto label = [&](const char* name, std::string_view key, ColorRole role) -> Label& {
    Label& made = Factory::Text(view, name, TextRole::Body, key, "", Align::MiddleLeft);
    if (auto* themed = made.node().Get<UI::QueltThemedText>()) themed->keepAuthoredSize = true;
    CreatorUI::Tone(made, role);
    // Wrapping is what makes a row grow: Wanted measures this label. Tags are off so that what one
    // writes appears letter by letter.
    made.SetTags(false).SetSize(TextSize).SetWrap(true).SetAlign(AlignX::Left, AlignY::Middle);
    made.pointerTarget = false;
    Factory::Stretch(made.box());
    return made;
  };
  Label& hint = label("Placeholder", placeholderKey, ColorRole::TextMuted);
  Label& words = label("Words", "", ColorRole::TextPrimary);
  TextField& field = box.node().Add<TextField>([&](TextField& made) {
    made.SetParts(&view, &words, &hint);
    // Enter makes no line break in the text; it raises submitted, and the script's Enter goes on
    // from there.
    made.SetLines(TextField::Lines::EnterSubmits);
  });
  UI::QueltFieldCare::Ready(&field);
  field_ = field;
  // The calls below keep this copy, as they may run when the row has already been given up.
  const std::string key = row_->Key();
  // Sees each character before it enters the text; setting it to 0 drops it. A tab never gets in.
  // "@" and "/" are commands only in an empty line: in "and/or" the slash is an ordinary letter.
  field.check = {this, [this, key](const std::string& text, size_t, char32_t& typed) {
                   if (typed == U'\t') typed = 0;
                   if (!text.empty() || row_->kind != ScriptRow::Line) return;
                   if (typed == U'@')
                     script_->Later([script = script_, key] { script->OfferSpeakers(key); });
                   else if (typed == U'/' && row_->place.variant < 0)
                     script_->Later([script = script_, key] { script->OfferSteps(key); });
                   else
                     return;
                   typed = 0;
                 }};
  field.submitted.Listen(Action<const std::string&>(
      this, [this, key](const std::string&) { script_->Later([script = script_, key] { script->Enter(key); }); }));
  field.selected.Listen(Action<const std::string&>(this, [this](const std::string&) { Mark(true); }));
  field.ended.Listen(Action<const std::string&>(this, [this](const std::string&) { Mark(false); }));
  // Sits on the field's own node and gets the same copy of the key, which it hands to the script
  // with each stroke.
  box.node().Add<DialogueScriptKeys>([&](DialogueScriptKeys& keys) {
    keys.script = script_;
    keys.field = field;
    keys.key = key;
  });
  return field;
}

void DialogueScriptRow::Mark(bool typing) {
  if (edge_) edge_->node().SetActive(typing);
}

// The height the row needs for its text: 18 more than the wrapped text, but at least one line.
// With a least height of 42, text 21 high gives 39 and stays at 42, while text 40.2 high gives 41
// + 18 = 59.
float DialogueScriptRow::Wanted() const {
  const float least = Height(node());
  if (!field_ || !field_->label()) return least;
  const float width = field_->node().Get<Box>()->width();
  // Text wrapped into so narrow a field would ask for a huge height, so such a width isn't
  // measured at all.
  if (width < 120) return least;
  // An empty field shows its placeholder, which may wrap too, so that is measured instead.
  const bool empty = field_->text().empty();
  const Label& shown = empty ? static_cast<const Label&>(*field_->placeholder()) : *field_->label();
  return std::max(least, std::ceil(shown.Preferred(width).y) + 18);
}

// ---- a line, and a reply

void DialogueScriptRow::Line() {
  DialogueStudio& studio = script_->studio();
  const DialogueLine* line = row_->place.Line(studio.dialogue());
  const DialogueSpeaker* speaker = line ? studio.dialogue().Speaker(line->speaker) : nullptr;
  At(DialogueKinds::SpeakerDot(node(), speaker, 24).box(), Left(), 24, 24);
  std::string who = speaker ? speaker->Name() : QueltLoc::Get("dialogues.speaker.none");
  // A neutral mood is left unsaid; others follow the name in lower case.
  if (line && !line->mood.empty() && line->mood != DialogueLine::Neutral)
    who += " · " + Text::Lower(QueltLoc::Get("dialogues.mood." + line->mood));
  // Made without a text key, because the label gets a name from the dialogue rather than a
  // translated wording.
  QueltButton& button =
      CreatorUI::Button(node(), "", ButtonVariant::Ghost, "", {this, [this] { script_->OfferSpeakers(row_->Key()); }},
                        ControlSize::Small, "dialogues.script.speaker.tip");
  button.node().name = "Speaker";
  UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Filter);  // what is said comes first
  button.forKeys = false;                                                   // "@" does the same
  button.label->SetTags(false).SetText(who).SetAlign(AlignX::Left, AlignY::Middle).SetOverflow(Overflow::Ellipsis);
  // Starts 4 behind the dot, which is 24 wide. With a speaker width of 214 the button is 178 wide
  // and ends at 206, 8 before the text begins.
  At(*button.node().Get<Box>(), Left() + 28, SpeakerWidth() - 36, Pressed(node()));
  button.node().Get<ContentFitter>()->SetWidth(ContentFitter::Free);  // a long name is cut before the line begins
  button.node().Get<RowLayout>()->SetPadding({18, 0, 0, 0});
  Factory::Size(*button.label, 0, -1, 1);
  TextField& field = Field(Left() + SpeakerWidth(), ToolsWidth, "dialogues.script.line.placeholder");
  DialogueFields::Follow(field, studio, row_->place, studio.language());
  AddTools();
}

void DialogueScriptRow::Reply() {
  DialogueStudio& studio = script_->studio();
  // Replies take the colour of the choice they belong to.
  const Color colour = DialogueKinds::Of(DialogueNode::Choice).colour;
  Image& band = CreatorUI::Dot(node(), colour.WithAlpha(0.08f), 40, false);
  band.node().name = "Band";
  Factory::Stretch(band.box());
  band.box().SetOffsetMin({Left() - 4, 0});
  Image& circle = CreatorUI::Dot(node(), colour.WithAlpha(0.22f), 26);
  At(circle.box(), Left() + 4, 26, 26);
  // The circle shows the reply's own id, the same one by which the choice finds it.
  Label& letter = CreatorUI::Words(circle, row_->place.reply, TextRole::BodySmall);
  DialogueKinds::Tint(letter, colour).SetBold(true).SetAlign(AlignX::Center, AlignY::Middle);
  Factory::Stretch(letter.box());
  TextField& field = Field(Left() + 42, ToolsWidth, "dialogues.script.reply.placeholder");
  DialogueFields::Follow(field, studio, row_->place, studio.language());
  AddTools();
}

// Makes only the empty box; ShowTools fills it. It hangs at the top right, one line high, so the
// tools stay beside the first line of a long text. The field leaves ToolsWidth free, of which the
// box uses 8 less: 4 on either side.
void DialogueScriptRow::AddTools() {
  tools_ = Factory::Rect(node(), "Tools");
  tools_->SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({ToolsWidth - 8, Height(node())}).SetAnchoredPosition({-4, 0});
}

// Updates the buttons that change while one listens and records.
void DialogueScriptRow::ShowTools() {
  if (!tools_) return;
  // The tools are made anew each time, so no reference to a single one may be kept across calls,
  // apart from more_, which is set again at the end.
  CreatorUI::Clear(*tools_);
  DialogueStudio& studio = script_->studio();
  VoiceHost& voices = studio.voices();
  const std::string key = row_->Key(), language = studio.language();
  const bool isLine = row_->kind == ScriptRow::Line;
  Factory::Row(*tools_, 4, {}, Align::MiddleRight);
  if (row_->kind == ScriptRow::Reply) {
    const DialogueNode* choice = studio.dialogue().Node(row_->place.step);
    const DialogueReply* reply = choice ? choice->Reply(row_->place.reply) : nullptr;
    // Zero points show nothing. Only a positive number needs its sign added, so 5 becomes "+5".
    if (reply && reply->points != 0) {
      const std::string points = (reply->points > 0 ? "+" : "") + UI::QueltNumbers::Say(reply->points, "0.##");
      DialogueKinds::Tint(CreatorUI::Words(*tools_, reply->percent ? QueltLoc::Get("unit.percent", {points}) : points,
                                           TextRole::BodyStrong),
                          DialogueKinds::Tone(reply->points > 0 ? DialogueNode::Success : DialogueNode::Failure));
    }
  } else if (const DialogueLine* line = isLine ? row_->place.Line(studio.dialogue()) : nullptr) {
    if (!line->gesture.empty()) {
      Label& gesture =
          CreatorUI::Words(*tools_, QueltAnimations::NameOf(line->gesture), TextRole::Caption, ColorRole::TextMuted);
      gesture.SetWrap(false).SetOverflow(Overflow::Ellipsis);
      // The gesture takes what the buttons leave over and shrinks down to 10, so a long name is
      // cut before it can push them out.
      gesture.node().Need<LayoutSize>().SetMinWidth(10).SetFlexibleWidth(1);
    }
    // One call both starts and stops, so the two buttons below share it. Key and language are
    // copied, which ties it to the text that was shown when the button was made.
    const auto record = [this, key, language] { script_->studio().voices().ToggleRecording(key, language); };
    // Three states exclude each other: recording this very line in this language, having a sound
    // for it, or having none. A line with a sound therefore offers playing here, not recording.
    if (voices.IsRecording(key, language)) {
      Label& clock = CreatorUI::Words(*tools_, "", TextRole::BodyStrong, ColorRole::Danger);
      Factory::Size(clock, 44, 32, 0);
      // The label is new after each clearing, so it has to be handed over each time.
      voices.ShowClock(clock);
      CreatorUI::IconButton(*tools_, "Stop", "stop", "dialogues.script.record.tip", {this, record}, ControlSize::Small,
                            ButtonVariant::Primary);
    } else if (VoiceHost::Has(line, language)) {
      // The length may be missing even if there is a sound; the button then shows the time for 0.
      const auto seconds = line->seconds.find(language);
      // Not tested for a missing entry, because this branch is entered only when Has holds for
      // this language.
      const std::string link = line->sound.find(language)->second;
      QueltButton& play = CreatorUI::Button(*tools_, "", ButtonVariant::Ghost, "play_arrow",
                                            {this, [this, link] { script_->studio().voices().Listen(link).Forget(); }},
                                            ControlSize::Small, "dialogues.script.play.tip");
      play.node().name = "Play";
      play.label->SetText(VoiceHost::Clock(seconds == line->seconds.end() ? 0 : seconds->second));
      play.forKeys = false;
    } else {
      QueltButton& mic = CreatorUI::IconButton(*tools_, "Record", "mic", "dialogues.script.record.tip", {this, record},
                                               ControlSize::Small, ButtonVariant::Ghost);
      // Disabled while the voices are busy or recording isn't possible. The line being recorded
      // never comes here, so its stop button stays usable.
      mic.SetInteractable(!voices.Busy() && QueltVoices::CanRecord());
      mic.forKeys = false;
    }
  }
  // The click reads row_ and more_ when it happens, so the menu gets the row as it was last shown
  // and opens at the present button.
  QueltButton& more = CreatorUI::IconButton(*tools_, "More", "more_horiz", "dialogues.script.more.tip",
                                            {this, [this] { script_->OpenMenu(*row_, *more_); }}, ControlSize::Small,
                                            ButtonVariant::Ghost);
  more.forKeys = row_->kind == ScriptRow::Step || row_->kind == ScriptRow::End;  // in the others, keys do the same
  more_ = *more.node().Get<Box>();
}

// ---- the other rows

void DialogueScriptRow::Step() {
  const DialogueStudio& studio = script_->studio();
  const DialogueNode* step = studio.dialogue().Node(row_->place.step);
  // A step that is gone gives an empty type and ends up at the last wording, so the step itself is
  // read only for a condition or an action.
  const std::string type = step ? step->type : "";
  At(DialogueKinds::Chip(node(), type, 26).box(), Left(), 26, 26);
  const std::string text = type == DialogueNode::Choice   ? QueltLoc::Get("dialogues.script.picks")
                           : type == DialogueNode::Random ? QueltLoc::Get("dialogues.script.oneOf")
                           : type == DialogueNode::Condition
                               ? DialogueWording::Describe(studio.dialogue(), step->condition)
                           : type == DialogueNode::Action ? DialogueWording::Describe(studio.dialogue(), step->actions)
                                                          : QueltLoc::Get("dialogues.node.question.soon");
  DialogueKinds::Tint(Words(node(), text, Left() + 36, -60), DialogueKinds::Of(type).colour).SetSize(TextSize);
  AddTools();
  // Called here because Show returns before its own call when a row has no field.
  ShowTools();
}

void DialogueScriptRow::End() {
  DialogueStudio& studio = script_->studio();
  const DialogueNode* step = studio.dialogue().Node(row_->place.step);
  At(DialogueKinds::EndChip(node(), step ? step->tone : "", 26).box(), Left(), 26, 26);
  // Only 60 are kept free on the right, as an end has no tool but the menu button.
  TextField& field = Field(Left() + 36, 60, "dialogues.end.outcome.placeholder");
  DialogueKinds::Tint(*field.label(), DialogueKinds::Tone(step ? step->tone : ""));
  field.limit = LongestOutcome;
  // Looks the step up again with each change and does nothing if it is gone. The outcome is stored
  // trimmed, so " Won " becomes "Won". The inner call refers to the typed text without copying it,
  // so it mustn't be kept for later.
  field.changed.Listen(Action<const std::string&>(this, [this](const std::string& typed) {
    script_->studio().Type(row_->Key(), [&](DialogueDef& dialogue) {
      if (DialogueNode* end = dialogue.Node(row_->place.step)) end->outcome = Text::Trim(typed);
    });
  }));
  AddTools();
}

void DialogueScriptRow::Port() {
  // Yes has a colour of its own; all other ports share the second one.
  const Color colour =
      row_->port == DialogueNode::Yes ? Color{0.204f, 0.827f, 0.600f, 1} : Color{0.984f, 0.749f, 0.141f, 1};
  At(CreatorUI::Dot(node(), colour, 8).box(), Left() + 6, 8, 8);
  // The wording's key is made from the port, so each kind of port needs an entry under
  // "dialogues.port.".
  DialogueKinds::Tint(Words(node(), QueltLoc::Get("dialogues.port." + row_->port), Left() + 24, 200), colour);
}

void DialogueScriptRow::Goto() {
  const DialogueStudio& studio = script_->studio();
  const DialogueNode* step = studio.dialogue().Node(row_->place.step);
  QueltButton& go = CreatorUI::Button(node(), "", ButtonVariant::Ghost, "arrow_forward",
                                      {this, [this] { script_->Focus(row_->place.step); }}, ControlSize::Small,
                                      "dialogues.script.goto.tip");
  go.node().name = "Goto";
  go.label->SetTags(false).SetOverflow(Overflow::Ellipsis);
  go.label->SetText(QueltLoc::Get("dialogues.script.goto",
                                  {step ? DialogueWording::Summary(studio.language(), studio.dialogue(), *step) : ""}));
  At(*go.node().Get<Box>(), Left() - 6, 480, Pressed(node()));
}

void DialogueScriptRow::Open() {
  Image& ring = CreatorUI::Dot(node(), CreatorUI::C(ColorRole::Warning), 10);
  At(ring.box(), Left() + 5, 10, 10);
  Box& row = CreatorUI::Row(node(), "Offers", 8, 32);
  At(row, Left() + 24, 640, Pressed(node()));
  CreatorUI::Label(row, "dialogues.script.open", TextRole::Caption, ColorRole::TextSecondary).SetWrap(false);
  // Without a step there is no exit to which something could be added, so only the caption is
  // shown.
  if (row_->place.step.empty()) return;
  // Step and port together say where the new step is attached. Each button keeps its own copy.
  const DialogueSteps::Exit exit{row_->place.step, row_->port};
  for (const char* type : {DialogueNode::Line, DialogueNode::End}) {
    // This compares pointers, not letters, which works because type is taken from the list just
    // above.
    const bool line = type == DialogueNode::Line;
    CreatorUI::Button(row, line ? "dialogues.script.addLine" : "dialogues.script.addEnd", ButtonVariant::Ghost,
                      line ? "add" : "flag", {this, [this, exit, type] { script_->Insert(type, exit); }},
                      ControlSize::Small);
  }
  QueltButton& other = CreatorUI::IconButton(row, "Other", "more_horiz", "dialogues.script.more.insert", {},
                                             ControlSize::Small, ButtonVariant::Ghost);
  Box* at = other.node().Get<Box>();
  // Listens only once the button exists, since the menu is to open at the button's own box.
  other.clicked.Listen(Action<>(this, [this, exit, at] { script_->OfferSteps(*at, exit); }));
}

// ---- keys

void DialogueScriptKeys::OnKeys(bool&) {
  // Runs only for the row in which one is typing; the others ignore the keys.
  if (!field || !script || !field->typing()) return;
  // Shift is left out on purpose: the arrows work with it, and Tab tests for it separately.
  const bool plain = !Keyboard::Control() && !Keyboard::Meta() && !Keyboard::Alt();
  // Copies the script and the key, so the call doesn't depend on this component still being there
  // when it runs.
  const auto later = [&](auto call) { script->Later([script = script, key = key, call] { call(*script, key); }); };
  // Taking the stroke keeps Tab from doing anything else in this frame. With Shift, or in a row
  // whose key has a bar in it, Tab isn't taken.
  if (plain && !Keyboard::Shift() && Keyboard::Struck(Key::Tab) && key.find('|') == std::string::npos) {
    Keyboard::Take(Key::Tab);
    later([](DialogueScript& on, const std::string& row) { on.Tab(row); });
  }
  // The stroke that empties a field isn't the one that removes it.
  if (Keyboard::WentDown(Key::Backspace) && wasEmpty_ && field->text().empty())
    later([](DialogueScript& on, const std::string& row) { on.RemoveEmpty(row); });
  // In wrapped text the arrows first move the caret. They leave the row only if the caret already
  // stood at the very start, or the very end, in the frame before: with three lines and the caret
  // at 12, Up stays in the text. In a single line they leave at once.
  const size_t lines = field->label() ? field->label()->layout().lines().size() : 1;
  if (plain && Keyboard::Struck(Key::Up) && (lines < 2 || wasAt_ == 0))
    later([](DialogueScript& on, const std::string& row) { on.Go(row, -1); });
  if (plain && Keyboard::Struck(Key::Down) && (lines < 2 || wasAt_ == Text::Length(field->text())))
    later([](DialogueScript& on, const std::string& row) { on.Go(row, 1); });
  // Undo takes back the typing in this field first, then the changes before it.
  if ((Keyboard::Control() || Keyboard::Meta()) && field->text() == before_) {
    // Reached only if the text is the same as in the frame before. If the field has just taken
    // back some typing, the text differs and the dialogue's own history is left alone.
    DialogueStudio& studio = script->studio();
    if (Keyboard::WentDown("z", Key::Z)) Keyboard::Shift() ? studio.Redo() : studio.Undo();
    if (Keyboard::WentDown("y", Key::Y)) studio.Redo();
  }
  // Must come last: the tests above compare with the previous frame, and text that an undo has
  // just put into the field has to count as the old state in the next one.
  before_ = field->text();
  wasEmpty_ = before_.empty();
  wasAt_ = field->caret();
}

}  // namespace Quelt::Creator
