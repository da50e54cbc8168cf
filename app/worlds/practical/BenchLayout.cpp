/*
 * Turns the object lines of a protocol into things on the bench. Build walks the lines in order
 * through one Layer: the first field says the kind; solutions, columns and pipettes have their own
 * paths, and the rest is made by name and put at a place from a table. Counters in the Layer give
 * racks, boxes and pipettes their spots, so the order of the lines decides what stands where.
 * Translate changes labels and programmes in place, without building anything again.
 */
#include "app/worlds/practical/BenchLayout.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/space/nodes/ElementText.h"
#include "app/worlds/practical/BenchPlace.h"
#include "app/worlds/practical/BenchThings.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_Generateur.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Assets.h"

using namespace Quelt::UI;

namespace {

void ReadProgrammes(SDK_Chimie_Thermocycleur& cycler, std::string_view name) {
  // The folder of the current language decides the text, which is why Translate calls this again.
  // A file that can't be read gives the cycler an empty text.
  const std::string file = "practical/" + QueltLoc::Language() + "/" + Text::Trim(name) + ".txt";
  cycler.ReadProgrammes(Assets::Read(file).value_or(""));
}

class Layer {
 public:
  explicit Layer(SDK_Chimie_Protocol& protocol) : protocol_(protocol) {}

  void Place(const std::vector<std::string>& line) {
    const std::string kind = Text::Trim(line[0]);
    const auto field = [&](size_t i) { return i < line.size() ? line[i] : std::string(); };
    if (kind == "solution") return PlaceSolution(line);
    if (kind == "extracteur") return PlaceColumn();
    if (kind == "Pipette") return PlacePipette(Text::Trim(field(1)));
    // The burner is made under the name source, yet its place is looked up by kind. A kind that
    // yields no node is logged, and the lines after it are still laid out.
    Node* made = Put(kind == "BecBusen" ? "source" : kind, PlaceOf(kind));
    if (!made) return Log::Warning("[Practical] Nothing on the bench is called '" + kind + "'");
    if (kind == "BecBusen") protocol_.BecBusen = made->Get<SDK_Chimie_BecBusen>();
    if (kind == "generateurObjet") {
      made->Add<SDK_Chimie_Generateur>([&](SDK_Chimie_Generateur& box) {
        box.item = Text::Trim(field(1));
        box.positionLocalItem = Up * 0.056f;
      });
      ++boxes_;
    } else if (kind == "Thermocycleur") {
      ReadProgrammes(*made->Get<SDK_Chimie_Thermocycleur>(), field(1));
    }
  }

 private:
  // The places of the things, seen by the learner: x to the right, z away.
  Vector2 PlaceOf(const std::string& kind) const {
    static const std::map<std::string, Vector2> places{
        {"Poubelle", {0.58f, 2.27f}},          {"Centrifugeuse", {-0.097f, 2.42f}},  {"Four", {-0.422f, 2.465f}},
        {"Vortex", {0.331f, 2.26f}},           {"Thermocycleur", {0.781f, 2.1381f}}, {"BecBusen", {-0.4f, 2.14f}},
        {"generateurObjet", {0.444f, 2.4687f}}};
    const auto place = places.find(kind);
    if (place == places.end()) return {};
    // Each further box stands 5 centimetres to the left: with two already made, the third gets x =
    // 0.444 - 0.1 = 0.344. That is why boxes_ goes up after a box is placed.
    return place->second - Vector2{kind == "generateurObjet" ? 0.05f * static_cast<float>(boxes_) : 0, 0};
  }

  Node* Put(const std::string& name, Vector2 place, std::string_view colour = {}) {
    Node* made = BenchThings::Make(protocol_.node(), name, colour);
    if (made) made->SetPosition({place.x, BenchThings::Top, place.y});
    return made;
  }

  Node& PutRack(std::string_view label, Vector2 place) {
    Node& rack = *Put("portoire", place);
    rack.Below<ElementText>()->SetText(label);
    return rack;
  }

  void PutInto(const Node& rack, Node& thing) { thing.SetPosition(rack.Below<BenchPlace>()->node().position()); }

  // Right before the learner, from left to right, six in a row.
  Vector2 NextRack() {
    constexpr int Row = 6;
    constexpr float Apart = 0.1f, Rows = 0.09f;  // metres
    constexpr Vector2 First{-0.08f, 2.13f};
    // The row is worked out before racks_ goes up. The eighth rack finds 7 there, so row 1 and
    // position 1: x = -0.08 + 0.1 = 0.02 and z = 2.13 - 0.09 = 2.04, one row nearer to the
    // learner.
    const int row = racks_ / Row, inRow = racks_++ % Row;
    return First + Vector2{Apart * static_cast<float>(inRow), -Rows * static_cast<float>(row)};
  }

  void PlaceSolution(const std::vector<std::string>& line) {
    constexpr size_t Fields = 5;  // and one more for what has to stay beside the burner
    // The vessel comes first: a line that is too short or names an unknown vessel then leaves no
    // empty rack and uses up no spot in the row.
    Node* vessel = line.size() < Fields ? nullptr : BenchThings::Make(protocol_.node(), Text::Trim(line[1]));
    if (!vessel) return Log::Warning("[Practical] Not a solution: " + Text::Join(line, ","));
    PutInto(PutRack(line[2], NextRack()), *vessel);
    auto& liquid = *vessel->Below<SDK_Chimie_Wobble>();
    // The name is set once the amount was added and there is liquid; the colour is set either way.
    if (liquid.AddLiquide(infoTp::Number(line[4])) && liquid.Hasliquide()) liquid.Set_name(line[3]);
    liquid.SetColor(protocol_.AskCarateristique(line[3]));
  }

  void PlaceColumn() {
    constexpr Vector2 Stands{0.3332f, 2.4744f};
    Node& rack = PutRack("", Stands);
    LocalizedText::Say(rack.Below<ElementText>()->label.Get(), "practical.column");
    PutInto(rack, *BenchThings::Make(protocol_.node(), "extracteur"));
  }

  void PlacePipette(const std::string& colour) {
    constexpr Vector2 Stand{0.17f, 2.51f};
    // The first pipette brings the stand along. Later ones take its next places, and one too many
    // is logged and not made.
    if (!stand_) stand_ = Put("PipetteStand", Stand);
    const std::vector<BenchPlace*> places = stand_->AllBelow<BenchPlace>();
    if (pipettes_ >= places.size()) return Log::Warning("[Practical] There is no room for so many pipettes");
    Node& made = *BenchThings::Make(protocol_.node(), "Pipette", colour);
    made.SetPosition(places[pipettes_++]->node().position());
  }

  SDK_Chimie_Protocol& protocol_;
  Ref<Node> stand_;
  size_t pipettes_ = 0;
  int racks_ = 0, boxes_ = 0;
};

}  // namespace

void BenchLayout::Build(SDK_Chimie_Protocol& protocol) {
  Layer bench(protocol);
  for (const std::vector<std::string>& line : protocol.file().objects) bench.Place(line);
}

void BenchLayout::Translate(SDK_Chimie_Protocol& protocol, const ProtocolFile& other) {
  std::map<std::string, std::string> labels;
  const std::vector<std::vector<std::string>>& objects = protocol.file().objects;
  for (size_t i = 0; i < objects.size() && i < other.objects.size(); ++i) {
    // The two files are matched line by line, and a rack by the text it shows. So protocol.file()
    // still has to be the one whose words stand on the racks. Lines past the end of the shorter
    // file are left out.
    if (objects[i].size() > 2 && other.objects[i].size() > 2) labels[objects[i][2]] = other.objects[i][2];
    if (auto* cycler = protocol.node().Below<SDK_Chimie_Thermocycleur>(); cycler && objects[i][0] == "Thermocycleur")
      ReadProgrammes(*cycler, objects[i][1]);
  }
  for (ElementText* rack : protocol.node().AllBelow<ElementText>()) {
    if (const auto told = labels.find(rack->label->text()); told != labels.end()) rack->SetText(told->second);
  }
}
