/*
 * Makes the record that a scene keeps for a thing from an agent's description, and changes such a
 * record later. Make takes a base record from Basis, fills in the placement and usual members that
 * it lacks, and then has Change lay the agent's own members over it, so that a new thing and a
 * changed one go through the same checks. Change writes under the saved names and answers under
 * the agent's. What can't be accepted leaves through Refuse as a Refusal with code 400.
 */
#include "service/agents/ThingRecord.h"

#include "base/Numbers.h"
#include "base/Text.h"
#include "service/content/Uploads.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"
#include "service/spaces/UsualElement.h"

namespace {

[[noreturn]] void Refuse(std::string why) { throw Refusal{400, "refused", std::move(why)}; }

// The agent's word for something and the name under which it is saved. Kind uses the same pair for
// a document's type and its kind.
struct Member {
  const char *name, *saved;
};
// "grabbable" stands here twice on purpose: one flag from the agent sets both saved members.
constexpr Member Body[] = {{"gravity", "gravity"},
                           {"kinematic", "kinematic"},
                           {"grabbable", "grabbable"},
                           {"grabbable", "distanceGrabbable"},
                           {"trigger", "isTrigger"},
                           {"meshCollider", "isMeshCollider"},
                           {"visible", "isMeshVisible"},
                           {"frozenPosition", "frozenPosition"},
                           {"frozenRotation", "frozenRotation"}};
constexpr Member Lamp[] = {
    {"type", "Type"}, {"color", "Color"}, {"intensity", "Intensity"}, {"range", "Distance"}, {"angle", "Angle"}};
// Compared letter by letter with a light's type in Change, so "spotlight" is refused.
constexpr const char* Lamps[] = {"DirectionalLight", "SpotLight", "PointLight", "RectAreaLight"};

// The type decides later what Kind answers: "IMG" becomes "myimage", while "3D" isn't among its
// kinds and becomes "myobject".
Json Document(const std::string& name, const std::string& type, const std::string& file, const std::string& image) {
  return {{"isUnityEnvironement", false},
          {"Titre", name},
          {"Description", ""},
          {"Categorie", "0"},
          {"Fichier", file},
          {"Type", type},
          {"Image", image},
          {"Added", "1"},
          {"isRessource", 0}};
}

// Only "3d" entries become a Model, with their file under OBJFile. Others become documents with it
// under Fichier, which is why Link has to ask for the sort.
ThingRecord OfCatalogue(Database& database, int64_t id) {
  Rows rows = database.Ask(
      "SELECT catalogue.name, file, catalogue.image, type, category, catalogueCategories.name FROM catalogue"
      " JOIN catalogueCategories ON catalogueCategories.id = category WHERE catalogue.id = ?",
      id);
  if (!rows.Next()) Refuse("The catalogue has no such model: ask `models` for those it has.");
  const std::string name(rows.Text(0)), file(rows.Text(1)), image(rows.Text(2)), type(rows.Text(3));
  // What is neither "3d" nor "image" is taken for sound.
  if (type != "3d") return {ThingRecord::Document, Document(name, type == "image" ? "IMG" : "AUDIO", file, image)};
  return {ThingRecord::Model,
          {{"idElement", std::to_string(id)},
           {"Nom", name},
           {"Image", image},
           {"Folder", ""},
           {"MTLFile", ""},
           {"OBJFile", file},
           {"Type", "3D"},
           {"idCategorie", rows.Text(4)},
           {"Categorie", rows.Text(5)}}};
}

// The owner is part of the query, so somebody else's file gets the same answer as one that doesn't
// exist.
ThingRecord OfLibrary(Call& call, Database& database, int64_t id) {
  Rows rows = database.Ask("SELECT title, type, file, image FROM library WHERE id = ? AND owner = ? AND type <> 'DATA'",
                           id, call.person.id);
  if (!rows.Next()) Refuse("Her library has no such file: ask `files` for those it has.");
  return {ThingRecord::Document, Document(std::string(rows.Text(0)), std::string(rows.Text(1)),
                                          std::string(rows.Text(2)), std::string(rows.Text(3)))};
}

// The name becomes part of an address, so only the known ones pass: "cube" leads to
// assets/shapes/cube.glb, with cube.png as its image.
ThingRecord Shape(const std::string& shape) {
  constexpr std::string_view Known[] = {"cube", "sphere", "capsule"};
  if (std::ranges::find(Known, shape) == std::end(Known)) Refuse("A shape is a cube, a sphere or a capsule.");
  const std::string file = std::string(Links::Here) + "assets/shapes/" + shape;
  return {ThingRecord::Document, Document(shape, "3D", file + ".glb", file + ".png")};
}

// A record that the agent writes itself, as `saved_things` shows them.
ThingRecord Written(const std::string& type, const Json& data) {
  // The place in Types is the sort: "TPTexte" is at 3, which is Text. Types and Sort must
  // therefore keep the same order.
  const auto found = std::ranges::find(ThingRecord::Types, type, [](const char* one) { return std::string_view(one); });
  if (found == std::end(ThingRecord::Types)) Refuse("Unknown record type.");
  if (!data.is_object()) Refuse("`data` is no record.");
  ThingRecord made{found - std::begin(ThingRecord::Types), data};
  // Dropped whatever the agent wrote. Make sets idScene itself and looks up the pages of the file.
  for (const char* own : {"Id", "randomNumber", "idScene", "pages", "haveAnimation"}) made.content.erase(own);
  if (made.sort == ThingRecord::Document) made.content.update({{"Added", "1"}, {"isUnityEnvironement", false}});
  return made;
}

// The first of these members that is there decides and the later ones don't count as a base: with
// both "model" and "shape" it is the model. A null counts as missing.
ThingRecord Basis(Call& call, Database& database, const Json& wanted) {
  const auto has = [&](const char* member) { return !PartOf(wanted, member).is_null(); };
  if (has("data")) return Written(TextOf(wanted, "type"), PartOf(wanted, "data"));
  if (has("model")) return OfCatalogue(database, WholeOf(wanted, "model"));
  if (has("file")) return OfLibrary(call, database, WholeOf(wanted, "file"));
  if (has("shape")) return Shape(TextOf(wanted, "shape"));
  // Only the presence of "light" matters here. Its members are read by Change, as is the wording
  // of a text below.
  if (has("light")) return {ThingRecord::Light, UsualLamp()};
  if (has("text")) {  // on a plate: pale words can't be read before everything
    return {ThingRecord::Text,
            {{"Text", ""}, {"Couleur", "#EDE9DA"}, {"Taille", "2"}, {"properties", R"({"plate":true})"}}};
  }
  Refuse("Say what it is: model, file, shape, text, light, or type and data.");
}

}  // namespace

// The order matters: the base comes first, then defaults only where it says nothing, then the
// agent's members over both.
ThingRecord ThingRecord::Make(Call& call, Database& database, int64_t scene, const Json& wanted) {
  if (!wanted.is_object()) Refuse("Each thing is an object.");
  ThingRecord made = Basis(call, database, wanted);
  Json& content = made.content;
  for (const char* part : {"Position", "Rotation", "Scale"}) {
    for (const char* axis : {"X", "Y", "Z"}) {
      // Of the three parts only Scale begins with S, so a missing size is 1 and a missing place or
      // turn is 0.
      if (!content.contains(std::string(part) + axis)) content[std::string(part) + axis] = *part == 'S' ? "1" : "0";
    }
  }
  const Json usual = UsualElement();
  for (const auto& [member, value] : usual.items()) {
    if (!content.contains(member)) content[member] = value;
  }
  // Set even if the base has one: the record belongs to the scene for which it is made.
  content["idScene"] = std::to_string(scene);
  made.Change(wanted);
  if (const std::string file = TextOf(content, "Fichier"); !file.empty()) {
    if (Json pages = Uploads::ListPages(file, Uploads::Pages(database, file)); !pages.empty())
      content["pages"] = std::move(pages);
  }
  return made;
}

// The saved member is the part with the letter of the axis: "Position" and the second number give
// "PositionY".
void ThingRecord::SetVector(const char* part, const Json& three) {
  constexpr double Farthest = 10'000;
  if (!three.is_array() || three.size() != 3) Refuse("A place, a turn and a size are three numbers: [x, y, z].");
  for (size_t axis = 0; axis < 3; ++axis) {
    // What is no number becomes 10001, so that the check below refuses it too.
    const double value = three[axis].is_number() ? three[axis].get<double>() : Farthest + 1;
    // Turned round like this, the test also refuses NaN, for which every comparison is false.
    // 10000 itself still passes.
    if (!(std::abs(value) <= Farthest)) Refuse("A place, a turn and a size are three numbers up to 10000.");
    content[part + std::string(1, "XYZ"[axis])] = Numbers::Shortest(value);
  }
}

// Name reads from the same members, so both must divide the sorts alike.
void ThingRecord::SetName(const std::string& name) {
  if (sort == Document || sort == Character) content["Titre"] = name;
  if (sort == Light || sort == Camera || sort == Model || sort == Text) content["Nom"] = name;
}

// Members that are missing or null leave the record as it is; only "parent" is handled
// differently, at the end.
Json ThingRecord::Change(const Json& wanted) {
  Json told = Json::object();
  const auto given = [&](const char* member) { return wanted.contains(member) && !wanted.at(member).is_null(); };
  const auto text = [&](const char* member, const char* saved) {
    if (!given(member)) return;
    // The record gets the value as text, while the answer repeats it as the agent gave it.
    const auto value = AsText(wanted.at(member));
    if (!value || Text::Length(*value) > LongestDescription) Refuse(std::string("`") + member + "` is no short text.");
    content[saved] = *value;
    told[member] = wanted.at(member);
  };
  const std::pair<const char*, const char*> vectors[] = {{"pos", "Position"}, {"rot", "Rotation"}, {"scale", "Scale"}};
  for (const auto& [member, part] : vectors) {
    if (!given(member)) continue;
    SetVector(part, wanted.at(member));
    told[member] = wanted.at(member);
  }
  // For a text "color" is the colour of its letters. For a document or a model it becomes paint
  // among the properties further down.
  if (sort == Text) {
    text("text", "Text");
    text("color", "Couleur");
    text("size", "Taille");
  }
  if (given("name")) {
    const std::string name = TextUpTo(wanted, "name", LongestTitle);
    SetName(name);
    told["name"] = name;
  }
  if (given("props") && !wanted.at("props").is_object()) Refuse("`props` is an object.");
  Json props = given("props") ? wanted.at("props") : Json::object();
  // Laid over the given props, so "color" wins over a "paint" that stands in them.
  if (const std::string paint = TextOf(wanted, "color"); !paint.empty() && (sort == Document || sort == Model))
    props.update({{"painted", true}, {"paint", paint}});
  if (!props.empty()) {
    // Members that aren't named stay.
    Json properties = ReadJson(TextOf(content, "properties")).OrDefault();
    if (!properties.is_object()) properties = Json::object();
    for (const auto& [member, value] : props.items()) {
      // Null takes a member away: {"plate":true} with the props {"plate":null,"a":1} becomes
      // {"a":1}.
      if (value.is_null())
        properties.erase(member);
      else
        properties[member] = value;
    }
    // The properties are saved as JSON text inside the record, and none at all as an empty text
    // instead of "{}". The answer carries the whole text, with the members that didn't change.
    const std::string whole = properties.empty() ? "" : WriteJson(properties);
    content["properties"] = whole;
    told["props"] = whole;
  }
  if (given("active")) told["active"] = content["isActive"] = FlagOf(wanted, "active", true);
  // told["physics"] comes into being with the first flag that is given, so the answer has none if
  // nothing was said of it.
  for (const Member& member : Body) {
    const Json& physics = PartOf(wanted, "physics");
    if (PartOf(physics, member.name).is_null()) continue;
    const bool value = FlagOf(physics, member.name);
    content[member.saved] = value;
    told["physics"][member.name] = value;
  }
  for (const Member& member : Lamp) {
    const Json& light = PartOf(wanted, "light");
    const std::string value = TextOf(light, member.name);
    // An empty value counts as not given, so a member of a light can be replaced here but not
    // emptied.
    if (sort != Light || value.empty()) continue;
    if (member.saved == std::string_view("Type") &&
        std::ranges::find(Lamps, value, [](const char* one) { return std::string_view(one); }) == std::end(Lamps))
      Refuse("A light is a DirectionalLight, a SpotLight, a PointLight or a RectAreaLight.");
    content[member.saved] = value;
    told["light"][member.name] = light.at(member.name);
  }
  // Asks only whether the member is there, so an empty text is saved as well and replaces the
  // parent that was set.
  if (wanted.contains("parent")) told["parent"] = content["parent"] = TextOf(wanted, "parent");
  return told;
}

// The sort decides for all but documents, whose saved Type does.
const char* ThingRecord::Kind() const {
  switch (sort) {
    case Light: return "mylight";
    case Camera: return "mycamera";
    case Text: return "mytext";
    case Character: return "mychar";
    case Model: return "myobject";
    default: break;
  }
  constexpr Member Kinds[] = {
      {"IMG", "myimage"}, {"VID", "myvideo"}, {"AUDIO", "myaudio"}, {"PDF", "PDF"}, {"UnityObject", "UnityObject"}};
  const auto kind = std::ranges::find(Kinds, TextOf(content, "Type"), [](const Member& one) { return one.name; });
  return kind == std::end(Kinds) ? "myobject" : kind->saved;
}

std::string ThingRecord::Link() const {
  return TextOf(content, sort == Model ? "OBJFile" : sort == Character ? "File" : "Fichier");
}

std::string ThingRecord::Name() const {
  return TextOf(content, sort == Document || sort == Character ? "Titre" : "Nom");
}
