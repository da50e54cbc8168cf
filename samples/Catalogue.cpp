#include "base/Assets.h"
#include "base/Files.h"
#include "base/Text.h"
#include "samples/Samples.h"

namespace {

struct Item {
  const char *title, *object;  // the object of the studio's plan
};
struct Category {
  const char* name;
  std::vector<Item> items;
};
const Category Models[] = {
    {"Seats",
     {{"Armchair", "armchair"},
      {"Sofa", "sofa"},
      {"Chair", "chair"},
      {"Pouf", "pouf"},
      {"Bench", "bench"},
      {"Lounge chair", "lounge chair"}}},
    {"Tables and shelves",
     {{"Table", "table"},
      {"Low table", "low table"},
      {"Side table", "side table"},
      {"Cabinet", "cabinet"},
      {"Low shelf", "low shelf"},
      {"Bookshelf", "full shelf A"}}},
    {"Lamps", {{"Floor lamp", "floor lamp"}, {"Hanging lamp", "hanging lamp"}}},
    {"Plants",
     {{"Plant with big leaves", "big-leaf plant"},
      {"Plant", "upright plant"},
      {"Tall plant", "tall plant"},
      {"Planter", "planter"},
      {"Tree", "tree"}}},
    {"Learning", {{"Globe", "globe"}, {"Building blocks", "blocks"}, {"Clock", "clock"}, {"Lectern", "lectern"}}},
    {"Decoration", {{"Vase", "vase"}, {"Basket", "basket"}, {"Parasol", "parasol"}}}};

Json Listed(std::string_view title, const std::string& file, const std::string& image) {
  return {{"name", title}, {"file", file}, {"image", image}};
}

// One metre across. They are painted in the space.
void AddShapes(Json& objects) {
  auto line = [](const char* kind, Json size, Json more) {
    more.update({{kind, std::move(size)}, {"colour", "white"}, {"material", "matte"}});
    return Json::array({std::move(more)});
  };
  objects["shape cube"] = line("box", {1, 1, 1}, {{"round", 0.015}, {"steps", 2}});
  objects["shape sphere"] = line("ball", {1, 1, 1}, {{"steps", 10}});
  objects["shape capsule"] = line("box", {0.5, 1, 0.5}, {{"round", 0.25}, {"steps", 8}});
}

}  // namespace

bool Samples::SaveCatalogue(const std::string& folder) {
  Json plan = ReadJson(Assets::Read("worlds/studio.json").value_or("")).OrDefault();
  if (!plan.is_object()) return false;
  AddShapes(plan["objects"]);
  for (std::string shape : {"cube", "sphere", "capsule"}) {
    if (!SaveModel(plan, "shape " + shape, folder + "shape-" + shape)) return false;
  }
  Json catalogue = Json::array();
  auto add = [&](const char* name, const char* type, Json items) {
    catalogue.push_back({{"name", name}, {"type", type}, {"items", std::move(items)}});
  };
  for (const Category& category : Models) {
    Json items = Json::array();
    for (const Item& item : category.items) {
      const std::string name = Text::Replace(item.object, " ", "-");
      if (!SaveModel(plan, item.object, folder + name)) return false;
      items.push_back(Listed(item.title, name + ".glb", name + ".png"));
    }
    add(category.name, "3d", std::move(items));
  }
  auto hills = [&](const char* file, float time) {
    const std::vector<uint8_t> png = Sunrise(720, 960, time).EncodePng();
    return Files::Write(folder + file, {reinterpret_cast<const char*>(png.data()), png.size()});
  };
  auto sound = [&](const char* file, const std::vector<float>& made) {
    return Files::Write(folder + file, Sound(made));
  };
  if (!hills("dawn.png", 0.15f) || !hills("noon.png", 0.95f) || !sound("right.wav", Right()) ||
      !sound("wrong.wav", Wrong()) || !sound("bell.wav", Bell()) || !sound("waves.wav", Waves()))
    return false;
  add("Pictures", "image",
      {Listed("Hills at dawn", "dawn.png", "dawn.png"), Listed("Hills in the morning", "sunrise.png", "sunrise.png"),
       Listed("Hills at noon", "noon.png", "noon.png"), Listed("Garden", "garden.png", "garden.png"),
       Listed("Planets", "planets.png", "planets.png")});
  add("Sounds", "audio",
      {Listed("Right answer", "right.wav", ""), Listed("Wrong answer", "wrong.wav", ""), Listed("Bell", "bell.wav", ""),
       Listed("Waves", "waves.wav", ""), Listed("Morning melody", "melody.wav", "")});
  return Files::Write(folder + "catalogue.json", WriteJson(catalogue));
}
