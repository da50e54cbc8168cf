/*
 * Turns the text of a protocol into its title, headings, steps, colours and bench objects, in one
 * pass from the first line to the last. The pass moves forward through three sections, and the
 * section decides how a line is read. For a sub-step, a table of keywords gives the type of action
 * and the layout of the fields behind it, and a cursor over the fields finds what follows them. A
 * line that can't be used is kept aside and doesn't stop the reading. A second protocol, read the
 * same way, can then lend its wording to the first.
 */
#include "app/worlds/practical/ProtocolFile.h"

#include <span>

#include "base/Text.h"

using infoTp::Etape;

namespace {

constexpr const char *StepsEnd = "GenCaracteristiques", *ColoursEnd = "GenObjets", *StepHeading = "Etape";

// How the fields behind a keyword are to be read. The first keyword that a line contains decides.
struct FileAction {
  const char* keyword;
  infoTp::TypeAction type;
  enum Fields : uint8_t { Same, Heat, Spin, Cycle, Reach, Amount } fields;
};
// Order counts where a field contains two keywords: one with both "Pipette" and "Tube" is read as
// Pipette, whose row stands higher.
constexpr FileAction Actions[]{{"Vortex", infoTp::vortex, FileAction::Same},
                               {"Four", infoTp::four, FileAction::Heat},
                               {"Centrifugeuse", infoTp::centri, FileAction::Spin},
                               {"Thermocycleur", infoTp::thermo, FileAction::Cycle},
                               {"Jetter", infoTp::Jetter, FileAction::Same},
                               {"Attacher", infoTp::AttacheColonne, FileAction::Reach},
                               {"Separer", infoTp::SeparerColonne, FileAction::Reach},
                               {"Pipette", infoTp::AjoutDansPipette, FileAction::Amount},
                               {"Tube", infoTp::AjoutDansTube, FileAction::Amount},
                               {"Extracteur", infoTp::AjoutDansColonne, FileAction::Amount}};

// Has to agree with the highest index that Fill reads for the same layout, since ReadStep checks
// the length of a line by this count alone.
size_t CountOf(FileAction::Fields fields) {
  switch (fields) {
    case FileAction::Same: return 1;
    case FileAction::Reach: return 2;
    case FileAction::Heat:
    case FileAction::Cycle: return 3;
    case FileAction::Amount: return 4;
    case FileAction::Spin: return 5;
  }
  return 0;
}

// Expects exactly as many fields as CountOf gives for the layout; nothing is checked here.
void Fill(Etape& step, FileAction::Fields fields, std::span<const std::string> from) {
  using infoTp::Number;
  switch (fields) {
    case FileAction::Same: return step.setUpNom(from[0], from[0], "");
    case FileAction::Reach: return step.setUpNom(from[0], from[0], from[1]);
    case FileAction::Heat:
      step.temperature = Number(from[0]);
      step.temps = Number(from[1]);
      return step.setUpNom(from[2], from[2], "");
    case FileAction::Spin:
      step.tour_minute = Number(from[0]);
      step.temps = Number(from[1]);
      step.setUpNom(from[2], from[3], "");
      return step.SetUpLiquide(from[4]);
    case FileAction::Cycle: step.programme = from[0]; return step.setUpNom(from[1], from[2], "");
    // The line has its last two names the other way round from the call. For "Pipette,100,Ink,
    // ,Ink" the amount is 100, and the blank third field is passed last.
    case FileAction::Amount: step.quantiter = Number(from[0]); return step.setUpNom(from[1], from[3], from[2]);
  }
}

bool Has(const std::string& text, const char* part) { return text.find(part) != std::string::npos; }

}  // namespace

const std::map<std::string, Color>& ProtocolFile::Colours() {
  static const std::map<std::string, Color> known{{"Marron", {0.7075472f, 0.3407093f, 0.0967871f, 1}},
                                                  {"Encre", {0.16f, 0.2f, 0.62f, 1}},
                                                  {"Encre claire", {0.42f, 0.5f, 0.86f, 1}},
                                                  {"Encre pale", {0.7f, 0.78f, 0.95f, 1}},
                                                  {"Eau", {0.8f, 0.92f, 0.97f, 1}},
                                                  {"Rouge", {0.84f, 0.27f, 0.22f, 1}},
                                                  {"Orange", {0.93f, 0.56f, 0.2f, 1}},
                                                  {"Jaune", {0.95f, 0.8f, 0.3f, 1}},
                                                  {"Vert", {0.36f, 0.68f, 0.4f, 1}}};
  return known;
}

ProtocolFile ProtocolFile::Read(std::string_view text) {
  ProtocolFile made;
  // Entered before any line is read. ReadColour doesn't replace an existing entry, so a colour
  // line can't change this one.
  made.colours[Base] = {0.3215685f, 0.6784314f, 0.9843138f, 1};
  enum { Steps, Colouring, Objects } section = Steps;
  const std::vector<std::string> lines = Text::Lines(text);
  for (size_t i = 0; i < lines.size(); ++i) {
    const std::string& line = lines[i];
    const std::vector<std::string> fields = Text::Split(line, ",");
    if (i == 0) {
      // The first line is the title whatever it holds, even a keyword or nothing.
      made.title = line;
    } else if (section == Steps && Has(line, StepsEnd)) {
      // An end marker counts only in the section that it closes, so "GenObjets" among the steps
      // doesn't open the objects.
      section = Colouring;
    } else if (section == Colouring && Has(line, ColoursEnd)) {
      section = Objects;
    } else if (Text::IsBlank(line)) {
      continue;
    } else if (section == Objects) {
      made.objects.push_back(fields);
    } else if (section == Colouring) {
      made.ReadColour(fields);
    } else if (line.starts_with('-')) {
      // Asked before the heading, so that a sub-step whose words contain "Etape" remains a
      // sub-step.
      made.ReadStep(fields);
    } else if (Has(line, StepHeading)) {
      const std::vector<std::string> parts = Text::Split(line, ":");
      // Counted here, not taken from the line: headings that say 1 and 3 become steps 1 and 2.
      const int number = static_cast<int>(made.steps.size()) + 1;
      made.headings[number] = parts.size() > 1 ? Text::Trim(parts[1]) : "";
      // Makes an empty step, to which ReadStep adds the sub-steps that follow, as it is the last
      // in the map.
      made.steps[number];
    } else {
      made.wrong.push_back(line);
    }
  }
  // Has to wait until the end, because new numbers come from the size of the map. The remaining
  // steps keep their numbers, so there may be gaps.
  std::erase_if(made.steps, [](const auto& step) { return step.second.empty(); });
  return made;
}

void ProtocolFile::Translate(const ProtocolFile& other) {
  title = other.title;
  headings = other.headings;
  objects = other.objects;
  for (auto& [number, parts] : steps) {
    for (auto& [part, step] : parts) {
      // The other protocol needs the same steps and sub-steps as this one; at() throws where one
      // is missing.
      const Etape& told = other.steps.at(number).at(part);
      step.text = told.text;
      step.avertissement = told.avertissement;
    }
  }
}

void ProtocolFile::ReadStep(const std::vector<std::string>& fields) {
  Etape step;
  step.visible = Has(fields[0], "Afficher");
  // With "-Afficher" the learner's text comes second and the action third; otherwise the action is
  // in the first field itself, as in "-Vortex".
  const size_t first = step.visible ? 2 : 0;
  // Without a heading there is no last step to add to, and rbegin() below would have nothing to
  // point at.
  if (steps.empty() || fields.size() <= first) return wrong.push_back(Text::Join(fields, ","));
  if (step.visible) step.text = fields[1];
  size_t next = first + 1;
  for (const FileAction& action : Actions) {
    if (!Has(fields[first], action.keyword)) continue;
    const size_t count = CountOf(action.fields);
    // Nothing has been added to the steps yet, so a line that is too short leaves no half-read
    // sub-step.
    if (fields.size() < next + count) return wrong.push_back(Text::Join(fields, ","));
    step.type_etape = action.type;
    Fill(step, action.fields, std::span(fields).subspan(next, count));
    next += count;
    break;
  }
  // In "-Afficher,Draw,Pipette,100,Ink, ,Ink,Warning" the action is field 2 and its four values
  // end at 6, so next is 7, the warning. A ninth field, whatever it says, would set checkBec.
  // Without a known keyword, next is simply the field after the action.
  if (next < fields.size()) step.avertissement = fields[next];
  step.checkBec = fields.size() > next + 1;
  std::map<int, Etape>& parts = steps.rbegin()->second;
  parts.emplace(static_cast<int>(parts.size()) + 1, std::move(step));
}

void ProtocolFile::ReadColour(const std::vector<std::string>& fields) {
  // Too few fields and an unknown colour both end up as end(). Comparing the iterators works
  // because Colours() returns the same map each time.
  const auto known = fields.size() > 2 ? Colours().find(Text::Trim(fields[2])) : Colours().end();
  if (!Has(fields[0], "Couleur") || known == Colours().end()) return wrong.push_back(Text::Join(fields, ","));
  // If a solution is named twice, its first colour stays.
  colours.emplace(fields[1], known->second);
}
