/*
 * Builds the controls that edit one substance and writes what they say straight into a draft,
 * which goes to the library only through Save. Fill lays out the rows, each starting from the
 * draft, and at the end keeps the draft's written form, with which IsChanged compares later.
 * Changes of colour or opacity pass through ShowLiquid, so the glass follows the draft while one
 * edits. Save raises Saved when the library has kept the substance.
 */
#include "app/lab/studio/SubstanceEditor.h"

#include "app/interface/widgets/QueltTick.h"
#include "app/lab/chemistry/LabChem.h"
#include "app/lab/studio/LabLibrary.h"
#include "app/lab/studio/LabStudio.h"
#include "app/making/panels/FormRows.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Interactables {

using namespace Creator;

// The draft must hold its values before this runs: the rows read them while they are built, and
// before_ takes them as the unchanged state.
void SubstanceEditor::Fill(Node& footer) {
  LabStudio::Names(node(), draft.name);
  // ShowLiquid uses glass_ without a check, so the glass has to exist before it, and before any
  // control that calls it.
  glass_ = GlassPicture::Add(node(), 150);
  ShowLiquid();
  CreatorUI::Label(node(), "lab.studio.colour");
  std::vector<std::string> palette{SubstanceDef().colour};  // as clear as water
  palette.insert(palette.end(), CreatorUI::Palette.begin(), CreatorUI::Palette.end());
  CreatorUI::Swatches(node(), palette, draft.colour, {this, [this](const std::string& hex) {
                                                        draft.colour = hex;
                                                        ShowLiquid();
                                                      }});
  AddMeasures();
  AddHazards();
  Box& note = CreatorUI::LabelledRow(node(), "lab.studio.note", LabStudio::LabelWidth);
  CreatorUI::Field(note, "", draft.note.In("en"),
                   {this, [this](const std::string& typed) { draft.note.Set("en", typed); }});
  CreatorUI::Button(footer, "common.save", ButtonVariant::Primary, "check", {this, [this] { Save().Forget(); }});
  before_ = Record::Write(draft);
}

void SubstanceEditor::ShowLiquid() { glass_->Show(UI::QueltTheme::Hex(draft.colour).WithAlpha(draft.opacity)); }

bool SubstanceEditor::IsChanged() const { return Record::Write(draft) != before_; }

void SubstanceEditor::AddMeasures() {
  const FormRows rows(node(), LabStudio::LabelWidth);
  // The inner callback outlives this method, so it copies the member pointer instead of referring
  // to the local one.
  const auto number = [&](const char* key, float SubstanceDef::* field, float least, float most) {
    rows.Number(key, draft.*field, least, most, {this, [this, field](float to) {
                                                   draft.*field = to;
                                                   ShowLiquid();
                                                 }});
  };
  number("lab.studio.opacity", &SubstanceDef::opacity, 0, 1);
  // The draft stores acidity and not pH, so this row converts both ways and can't use the helper
  // above.
  rows.Number("lab.studio.ph", LabChem::PhOf(draft), 0, 14,
              {this, [this](float ph) { draft.acidity = LabChem::AcidityFor(ph); }});
  number("lab.studio.conc", &SubstanceDef::conc, 0, 2);
  CreatorUI::Hint(node(), "lab.studio.conc.hint").SetWrap(true);
  number("lab.studio.boil", &SubstanceDef::boil, -50, 400);
  CreatorUI::SwitchRow(node(), "lab.studio.indicator", "lab.studio.indicator.hint", draft.indicator,
                       {this, [this](bool on) { draft.indicator = on; }});
}

void SubstanceEditor::AddHazards() {
  CreatorUI::Label(node(), "lab.studio.hazards");
  hazards_ = CreatorUI::Grid(node(), "Hazards", {200, 42}, 8).node();
  FillHazards();
}

void SubstanceEditor::FillHazards() {
  CreatorUI::Clear(*hazards_);
  for (const char* code : Hazards) {
    const auto found = std::ranges::find(draft.hazards, code);
    const bool has = found != draft.hazards.end();
    // The button remembers whether its hazard was set when it was built. After a click that is out
    // of date, so the whole grid is built again.
    const auto toggle = [this, code, has] {
      if (has)
        std::erase(draft.hazards, code);
      else
        draft.hazards.emplace_back(code);
      FillHazards();
    };
    QueltButton& button = CreatorUI::Button(*hazards_, std::string("lab.hazard.") + code, ButtonVariant::Secondary, "",
                                            {this, toggle}, ControlSize::Small);
    button.node().name = code;
    button.SetSelected(has);
    UI::QueltTick::Add(button);
  }
}

Task<bool> SubstanceEditor::Save() {
  if (Text::IsBlank(draft.name.Get())) {
    LabStudio::AskForName(node());
    co_return false;
  }
  // A second click while the first save is still running ends here with false, and nothing is sent
  // twice.
  if (std::exchange(saving_, true)) co_return false;
  // The window may be closed during the wait. Then the members are gone, and only the local result
  // may be used.
  const Ref<SubstanceEditor> self(*this);
  const bool kept = co_await LabLibrary::Save(draft);
  if (!self) co_return kept;
  saving_ = false;
  if (kept) Saved();
  co_return kept;
}

}  // namespace Quelt::Interactables
