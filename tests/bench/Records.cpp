#include "app/Start.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/SharedProps.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {

constexpr size_t Kinds = 25, RecordsKept = 1000;

struct PartBlock {
  std::string name;
  float width = 1, height = 1;
  bool open = false;
  FIELDS(name, width, height, open)
};
template <size_t Number>
class Part final : public ElementFeature<PartBlock> {};

std::string Properties(size_t element, int turn) {
  std::string text = R"({"size":2.0,"volume":0.5)";
  for (size_t block : {element, element + 7}) {
    text += ",\"part" + std::to_string((block + static_cast<size_t>(turn)) % Kinds) +
            R"(":{"name":"A part","width":2.5,"height":0.75,"open":true})";
  }
  return text + "}";
}

}  // namespace

// Somebody has made 20 changes to a record with 200 entries, and hears what another has changed there meanwhile.
MEASURE("props.merge", "ms") {
  const auto write = [](int from, int changed, const char* name) {
    Json roles = Json::array();
    for (int i = 0; i < 200; ++i) {
      const bool other = i >= from && i < from + changed;
      roles.push_back({{"id", "role_" + std::to_string(i)}, {"name", other ? name : "A role"}, {"places", i % 7}});
    }
    return WriteJson({{"players", {{"roles", std::move(roles)}}}});
  };
  const std::string before = write(0, 0, ""), ours = write(50, 20, "ours"), theirs = write(120, 5, "theirs");
  bool both = true;
  const double seconds = Quickest(50, [&] {
    SharedProps props;
    props.Hear(before, false);
    props.Set(before, ours, true);
    both = both && props.Hear(theirs, false) && props.text()->find("ours") != std::string::npos &&
           props.text()->find("theirs") != std::string::npos;
  });
  return both ? seconds * 1000 : 1e9;
}

// The room tells the properties of every element. Each time other features come and go.
MEASURE("records.apply", "ms") {
  Stage stage{StartQuelt};
  [&]<size_t... I>(std::index_sequence<I...>) {
    (QueltRecords::Add<Part<I>>("part" + std::to_string(I)), ...);
  }(std::make_index_sequence<Kinds>());
  std::vector<RoomView*> elements;
  for (size_t i = 0; i < RecordsKept; ++i) {
    Node& node = stage.Add("Element");
    elements.push_back(&node.Add<NetView>().view());
    node.Add<RuntimeMadeObject>();
  }
  double best = 1e30;
  for (int turn = 0; turn < 8; ++turn) {
    std::vector<RoomList> told;
    for (size_t i = 0; i < RecordsKept; ++i) told.push_back({Properties(i, turn)});
    best = std::min(best, Quickest(1, [&] {
                      for (size_t i = 0; i < RecordsKept; ++i)
                        elements[i]->calls.Run("RPC_Set_Element_Props", told[i], {.at = 1});
                    }));
    stage.Frame();
  }
  return best * 1000;
}
