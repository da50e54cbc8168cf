/*
 * Builds in memory the JSON of a scene and of a page of script blocks. Things of all kinds end in
 * Put(), which converts the spot, settles the id and appends to one of four lists. CallNext() must
 * come before the thing it names, and the calls ending in Last directly after the thing they
 * change. On a page, Block() makes the nested blocks and When() lays finished scripts out in
 * columns.
 */
#include "service/seed/SeedScene.h"

#include <algorithm>

#include "base/Numbers.h"
#include "base/data/Files.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"
#include "service/spaces/ElementNames.h"
#include "service/spaces/UsualElement.h"

std::string SeedFiles::Keep(const std::string& name) {
  if (name.empty()) return {};
  // The name enters the map with an empty link before anything is read. So a sample is read and
  // kept once however often it is used, and a missing one stays empty without another look at the
  // disk.
  auto [known, fresh] = links_.try_emplace(name);
  if (std::optional<std::string> bytes; fresh && (bytes = Files::Read(samples / name))) {
    known->second = backend_.files.Keep(name, *bytes);
  }
  return known->second;
}

// ---- things

std::string SeedScene::Put(std::vector<Json>& list, Json element, SeedSpot spot, Size size, const Json& properties) {
  auto write = [&element](const char* part, double x, double y, double z) {
    double values[] = {x, y, z};
    for (int axis = 0; axis < 3; ++axis) {
      // "Scale" gives the keys ScaleX, ScaleY and ScaleZ.
      element[part + std::string(1, static_cast<char>('X' + axis))] = Numbers::Shortest(values[axis]);
    }
  };
  write("Position", -spot.x, spot.y, spot.z);  // the plan is right-handed, the world is not
  write("Scale", size.x, size.y, size.z);
  // Mirroring x reverses the sense of turning, so a facing of 90 is written as 270. Zero is kept
  // apart, or it would become 360.
  write("Rotation", 0, spot.facing == 0 ? 0 : 360 - spot.facing, 0);
  // The exchange empties next_, so an id from CallNext() serves one thing only. Without one, the
  // next number is drawn.
  const std::string called = std::exchange(next_, ""), id = called.empty() ? files_.NextId() : called;
  // update() overwrites, so where both have a key the usual value beats the caller's. The id and
  // the properties are set afterwards for that reason.
  element.update(UsualElement());
  element["randomNumber"] = id;
  if (!properties.empty()) element["properties"] = WriteJson(properties);
  list.push_back(std::move(element));
  // Keeps the list and not the element, because a later push_back may move the elements.
  last_ = &list;
  return id;
}

std::string SeedScene::NotPut() {
  // Drops the id meant for the missing thing, or the next one put would take it. Without last_,
  // the calls that follow do nothing instead of changing the thing before.
  next_.clear();
  last_ = nullptr;
  return {};
}

void SeedScene::FixLast() {
  if (last_) last_->back()["grabbable"] = false;
}
void SeedScene::NameLast(const Json& names) {
  if (last_ && names.is_object()) ElementNames::Keep(last_->back(), names);
}
void SeedScene::TranslateLast(const Json& files) {
  if (!last_ || !files.is_object()) return;
  Json links = Json::object();
  // A language whose sample is missing is passed on with an empty link.
  for (const auto& [language, file] : files.items()) links[language] = files_.Keep(file);
  ElementNames::KeepFiles(last_->back(), links);
}
void SeedScene::HideLast() {
  if (last_) last_->back()["isMeshVisible"] = false;
}

void SeedScene::Arrival(SeedSpot spot) {
  Words("Arrival", "38", spot, {{"spawnpoint", true}, {"point", {{"spawn", true}}}});
}

std::string SeedScene::Point(const std::string& name, SeedSpot spot) {
  return Words(name, "38", spot, {{"point", Json::object()}});
}

std::string SeedScene::Character(const std::string& libraryId, const std::string& name, SeedSpot spot, Json placement,
                                 Json properties) {
  // A character is a text element whose properties carry the placement; the library id given here
  // replaces one already in it.
  placement["libraryId"] = libraryId;
  properties["character"] = std::move(placement);
  return Words(name, "38", spot, properties);
}

// On a plate they are a sign of paper, as the house has them.
std::string SeedScene::Words(const std::string& words, const char* size, SeedSpot spot, Json properties) {
  const bool isSign = properties.is_object() && properties.value("plate", false);
  // emplace leaves a plate colour alone that the caller has chosen.
  if (isSign) properties.emplace("plateColour", "#F4EFE4");
  return Put(texts_, {{"Text", words}, {"Couleur", isSign ? "#33261A" : "#EDE9DA"}, {"Taille", size}}, spot, {1, 1, 1},
             properties);
}

std::string SeedScene::Document(const char* type, const char* title, const char* file, SeedSpot spot, double scale,
                                const Json& properties) {
  const std::string link = files_.Keep(file);
  if (link.empty()) return NotPut();
  return Put(documents_,
             {{"isUnityEnvironement", false},
              {"Titre", title},
              {"Description", ""},
              {"Categorie", "0"},
              {"Fichier", link},
              {"Type", type},
              {"Image", ""},
              {"Added", "1"},
              {"isRessource", 0}},
             spot, {scale, scale, scale}, properties);
}

std::string SeedScene::Model(const char* name, const char* file, SeedSpot spot, const Json& properties) {
  // The name comes without its ending: "bell" needs bell.glb, or nothing is put. A missing
  // bell.png only leaves the image empty.
  const std::string link = files_.Keep(file + std::string(".glb"));
  if (link.empty()) return NotPut();
  std::string id = Put(models_,
                       {{"idElement", "4"},
                        {"Nom", name},
                        {"Image", files_.Keep(file + std::string(".png"))},
                        {"Folder", ""},
                        {"MTLFile", ""},
                        {"OBJFile", link},
                        {"Type", "3D"},
                        {"idCategorie", "2"},
                        {"Categorie", "Learning"}},
                       spot, {1, 1, 1}, properties);
  // Has to follow Put(), where the usual values could overwrite it. FixLast() can still take it
  // back.
  models_.back()["grabbable"] = true;
  return id;
}

std::string SeedScene::Shape(const char* shape, const std::string& name, SeedSpot spot, Size size, const char* colour,
                             Json properties) {
  // The colour argument wins over a "paint" in the properties. Shapes link straight to the assets
  // without Keep(), so they always get an id.
  properties.update({{"painted", true}, {"paint", colour}});
  return Put(documents_,
             {{"isUnityEnvironement", false},
              {"Titre", name},
              {"Description", ""},
              {"Categorie", "0"},
              {"Fichier", Links::Here + ("assets/shapes/" + std::string(shape)) + ".glb"},
              {"Type", "3D"},
              {"Image", Links::Here + ("assets/shapes/" + std::string(shape)) + ".png"},
              {"Added", "1"},
              {"isRessource", 0}},
             spot, size, properties);
}

std::string SeedScene::Lamp(const char* name, SeedSpot spot, const Json& more) {
  constexpr double FootOfLamp = 3.572;  // documents say where the foot of such a lamp stands
  // A spot at height 4 is thus written as about 0.428.
  spot.y -= FootOfLamp;
  Json lamp = UsualLamp();
  lamp.update(Json{{"Nom", name}, {"Color", "#FFD9A0"}, {"Intensity", "1.2"}});
  // Last of the three layers, so `more` can replace the colour and intensity above as well as the
  // usual values.
  lamp.update(more);
  return Put(lights_, std::move(lamp), spot, {1, 1, 1}, Json::object());
}

std::string SeedScene::Template(const std::string& address, const std::string& name, SeedSpot spot,
                                const Json& properties) {
  // The template's address travels in the description; there is no file to keep, so the id is
  // never empty.
  return Put(documents_,
             {{"isUnityEnvironement", false},
              {"Titre", name},
              {"Description", address},
              {"Categorie", "0"},
              {"Fichier", ""},
              {"Type", "UnityObject"},
              {"Image", ""},
              {"Added", "1"},
              {"isRessource", 0}},
             spot, {1, 1, 1}, properties);
}

Json SeedScene::Saved(const std::string& id) const {
  return {{"Id", id},
          {"Documents", documents_},
          {"Textes", texts_},
          {"Lumieres", lights_},
          {"ElementsEnvironnement", models_}};
}

// ---- blocks

Json SeedPage::Block(const char* type, Json arguments, Blocks inside) {
  // The count runs through the whole page: "p-1", "p-2". Inner blocks exist before the outer one
  // is made, so they have the lower numbers.
  Json made{{"guid", id_ + "-" + std::to_string(++blocks_)},
            {"type", type},
            {"arguments", std::move(arguments)},
            {"comment", ""},
            {"locked", false},
            {"body", Json::array()}};
  if (!inside.empty()) made["body"].push_back({{"branch", std::move(inside)}});
  return made;
}

Json SeedPage::Value(const std::string& variable) {
  Json made = Block("variables_custom_int");
  made["variableKey"] = variable;
  return made;
}

int SeedPage::LengthOf(const Json& block) {
  // The block itself counts as one: a trigger with an if around two blocks gives 4. Blocks among
  // the arguments are not counted.
  int length = 1;
  for (const Json& part : PartOf(block, "body")) {
    for (const Json& inside : part["branch"]) length += LengthOf(inside);
  }
  return length;
}

void SeedPage::When(Json trigger, Blocks then) {
  // Must happen before LengthOf() below, which would otherwise count the trigger alone.
  trigger["body"].push_back({{"branch", std::move(then)}});
  // Short ones stand below each other: side by side, one sees half of them at first. Then where most room is left.
  constexpr int Short = 600;
  // The first column above the limit of 600 is taken, so a column may run past it once. Only when
  // none is left does the shortest get the script.
  const auto free = std::ranges::find_if(columns_, [](int down) { return down < Short; });
  int& column = free != columns_.end() ? *free : *std::ranges::min_element(columns_);
  // The distance from the array's start is the column's number: the third one gives 120 + 760 * 2
  // = 1640.
  trigger["x"] = 120 + 760 * static_cast<int>(&column - columns_.data());
  trigger["y"] = -120 - column;
  // A trigger with three blocks has length 4 and takes 160 + 360 = 520. The next script still goes
  // into that column, at y = -640, and the one after it into the second.
  column += 160 + 90 * LengthOf(trigger);
  roots_.push_back(std::move(trigger));
}

Json SeedPage::Saved(const std::string& scene, const std::string& author) const {
  return {
      {"sceneId", scene}, {"pageId", id_}, {"pageName", name_}, {"groupName", nullptr},    {"autoStart", true},
      {"user", author},   {"version", 1},  {"seq", 0},          {"variables", variables_}, {"messages", Json::array()},
      {"roots", roots_}};
}
