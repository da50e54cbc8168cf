#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "engine/sound/SoundPicture.h"
#include "samples/Samples.h"

namespace {

Json Listed(std::string_view title, const std::string& file, const std::string& image,
            std::string_view description = {}) {
  return {{"name", title}, {"file", file}, {"image", image}, {"description", description}};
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
  const Json outdoors = ReadJson(Assets::Read("worlds/TutorialIsland.json").value_or("")).OrDefault();
  const Json things = ReadJson(Assets::Read("catalogue/things.json").value_or("")).OrDefault();
  const Json controls = ReadJson(Assets::Read("catalogue/controls.json").value_or("")).OrDefault();
  if (!plan.is_object() || !outdoors.is_object() || !things.is_object() || !controls.is_object()) return false;
  AddShapes(plan["objects"]);
  for (const char* part : {"objects", "palette"}) {
    Json all = outdoors[part];
    all.update(plan[part]);
    all.update(things[part]);
    plan[part] = std::move(all);
  }
  plan["objects"].update(controls["objects"]);
  for (std::string shape : {"cube", "sphere", "capsule"}) {
    if (!SaveModel(plan, "shape " + shape, folder + "shape-" + shape)) return false;
  }
  Json catalogue = Json::array();
  auto add = [&](std::string_view name, const char* type, Json items, std::string_view parent = {}) {
    catalogue.push_back({{"name", name}, {"type", type}, {"parent", parent}, {"items", std::move(items)}});
  };
  bool good = true;
  auto model = [&](const Json& item, const Json& place) {
    const std::string object = TextOf(item, "object"), name = Text::Replace(object, " ", "-");
    good = good && SaveModel(plan, object, folder + name, place);
    return Listed(TextOf(item, "name"), name + ".glb", name + ".png", TextOf(item, "description"));
  };
  for (const Json* list : {&things, &controls}) {
    for (const Json& category : (*list)["models"]) {
      Json items = Json::array();
      for (const Json& item : category["items"]) items.push_back(model(item, item));
      add(TextOf(category, "name"), "3d", std::move(items), TextOf(category, "parent"));
    }
  }
  Json environments = Json::array();
  for (const Json& place : things["environments"]) environments.push_back(model(place, place));
  add("queltenvironements", "3d", std::move(environments));

  auto save = [&](const std::string& file, const std::vector<uint8_t>& bytes) {
    good = good && Files::Write(folder + file, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  };
  save("dawn.png", Sunrise(720, 960, 0.15f).EncodePng());
  save("noon.png", Sunrise(720, 960, 0.95f).EncodePng());
  add("Pictures", "image",
      {Listed("Hills at dawn", "dawn.png", "dawn.png"), Listed("Hills in the morning", "sunrise.png", "sunrise.png"),
       Listed("Hills at noon", "noon.png", "noon.png"), Listed("Garden", "cover-garden.png", "cover-garden.png"),
       Listed("Planets", "cover-planets.png", "cover-planets.png")});
  auto panorama = [&](const char* title, const std::string& name, bool night, const char* description) {
    const Pixels picture = Panorama(4096, night);
    save(name + ".jpg", picture.EncodeJpeg(88));
    save(name + "-small.jpg", picture.Resized(640, 320).EncodeJpeg(88));
    return Listed(title, name + ".jpg", name + "-small.jpg", description);
  };
  add("Landscapes", "360",
      {panorama("Valley by day", "valley", false, "Meadows and hills all around, with the sun in the south."),
       panorama("Valley at night", "valley-night", true, "The same valley under the stars.")});

  auto sound = [&](const char* title, const std::string& file, const std::vector<float>& made,
                   const char* description) {
    const std::string picture = Text::Replace(file, ".wav", "-sound.png");
    good = good && Files::Write(folder + file, Sound(made));
    save(picture, SoundPicture(made, 512, 352).EncodePng());
    Json item = Listed(title, file, picture, description);
    item["duration"] = static_cast<double>(made.size()) / MelodyRate;
    return item;
  };
  add("Games and answers", "sound_effect",
      {sound("Right answer", "right.wav", Right(), "Two bright tones."),
       sound("Wrong answer", "wrong.wav", Wrong(), "Two low tones."),
       sound("Fanfare", "fanfare.wav", Fanfare(), "Somebody has won."),
       sound("Countdown", "countdown.wav", Countdown(), "Three, two, one, go."),
       sound("Applause", "applause.wav", Applause(), "A full room claps.")});
  add("Things", "sound_effect",
      {sound("Bell", "bell.wav", Bell(), "Rings three times."),
       sound("Knocking", "knocking.wav", Knocking(), "Somebody is at the door."),
       sound("Ticking", "ticking.wav", Ticking(), "A clock. It can go round.")});
  add("Nature", "sound_effect",
      {sound("Waves", "waves.wav", Waves(), "The sea on a calm day. It can go round."),
       sound("Rain", "rain.wav", Rain(), "Steady rain. It can go round."),
       sound("Birds", "birds.wav", Birds(), "A morning in the garden. It can go round.")});
  add("Calm", "music",
      {sound("Morning melody", "melody.wav", Melody(), "Soft bells for an arrival."),
       sound("Evening lullaby", "lullaby.wav", Lullaby(), "Slow and quiet, to read or to think.")});
  add("Lively", "music", Json::array({sound("Puzzle time", "puzzle.wav", Puzzle(), "Keeps a team moving.")}));
  return good && Files::Write(folder + "catalogue.json", WriteJson(catalogue));
}
