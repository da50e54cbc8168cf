/*
 * Holds the table of element kinds and finds a kind by its name in the room or by its record. A
 * row ties the name to a prefab, a parent node in SceneMaker and the functions that read and write
 * its records. Show files the arrive and build steps under the kind's name, and Arrive and Build
 * look them up there, so Show has to run before elements of that kind come.
 */
#include "app/space/elements/ElementKind.h"

#include <map>

#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"
#include "base/PerRun.h"

namespace {

template <class T>
constexpr ElementKind::Sort Records{
    [](std::string_view json) -> std::shared_ptr<IQueltRecord> {
      Reading<T> record = Record::Read<T>(json);
      if (record) return std::make_shared<T>(std::move(*record));
      Log::Error("[ElementKind] The record of an element makes no sense: " + record.why);
      return nullptr;
    },
    [](const IQueltRecord& record) { return Record::Write(static_cast<const T&>(record)); },
    [](const IQueltRecord& record) { return dynamic_cast<const T*>(&record) != nullptr; },
    [](const IQueltRecord& record) {
      std::string name = record.RecordName();
      // A record type with a Text field goes by that text when it has no name.
      if constexpr (requires(const T& text) { text.Text; })
        if (name.empty()) name = static_cast<const T&>(record).Text.value_or("");
      return name;
    },
    [](const IQueltRecord& record) {
      auto& exact = static_cast<const T&>(record);
      std::optional<std::string> file;
      // The last of these fields that the type has wins: one with both Fichier and OBJFile gives
      // OBJFile, even when that is unset.
      if constexpr (requires { exact.Fichier; }) file = exact.Fichier;
      if constexpr (requires { exact.File; }) file = exact.File;
      if constexpr (requires { exact.OBJFile; }) file = exact.OBJFile;
      return file.value_or("");
    }};

constexpr std::string_view Thing = "SceneMaker/GameObjectPrefab";
constexpr ElementKind Kinds[] = {
    {"myobject", "3D", Thing, &SceneMaker::documentParent, &Records<TPDocument>, true, true},
    {"myimage", "IMG", "SceneMaker/ImagePrefab", &SceneMaker::documentParent, &Records<TPDocument>, false, true},
    {"myvideo", "VID", "SceneMaker/VideoPrefab", &SceneMaker::documentParent, &Records<TPDocument>},
    {"myaudio", "AUDIO", "SceneMaker/AudioSourcePrefab", &SceneMaker::documentParent, &Records<TPDocument>, false,
     true},
    {"PDF", "PDF", "SceneMaker/PdfPrefab", &SceneMaker::documentParent, &Records<TPDocument>, false, true},
    {"UnityObject", "UnityDefault", Thing, &SceneMaker::documentParent, &Records<TPDocument>, true},
    {"mycamera", "", "SceneMaker/CameraPrefab", &SceneMaker::cameraParent, &Records<TPCamera>},
    {"mytext", "", "SceneMaker/TextPrefab", &SceneMaker::textParent, &Records<TPTexte>},
    {"mylight", "", "SceneMaker/LightPrefab", &SceneMaker::lightParent, &Records<Lumiere>},
    {"mychar", "", Thing, &SceneMaker::charachterParent, &Records<TPCharacter>, true, true},
    {"myenv", "", Thing, &SceneMaker::environementParent, &Records<ElementsEnvironnement>, true, true},
    {"myeffect", "", "", &SceneMaker::documentParent, &Records<TPDocument>},
    {"default", "", "", nullptr, &Records<TPDocument>}};
// Its empty name is what Show tests for, to refuse a kind that isn't in the table.
constexpr ElementKind Unknown{"", "", "", &SceneMaker::contentParent, &Records<TPDocument>};

struct Steps {
  ElementKind::Step arrive, build;
};
PerRun<std::map<std::string_view, Steps>> steps;

}  // namespace

const ElementKind& ElementKind::Named(std::string_view name) {
  auto found = std::ranges::find(Kinds, name, &ElementKind::name);
  return found == std::end(Kinds) ? Unknown : *found;
}

const ElementKind* ElementKind::Of(const IQueltRecord& record) {
  auto* document = dynamic_cast<const TPDocument*>(&record);
  for (const ElementKind& kind : Kinds) {
    // Documents are told apart by their Type, other records by their C++ type. The test for an
    // empty type keeps a document whose Type is empty from matching mycamera, the first row
    // without one; it finds no kind instead.
    if (document ? !kind.type.empty() && kind.type == document->Type : kind.record->is(record)) return &kind;
  }
  return nullptr;
}

void ElementKind::Show(std::string_view name, Step arrive, Step build) {
  Expect(!Named(name).name.empty(), "There is no such kind of element");
  // The key is the table's own name and not the caller's: the map holds mere views, and those into
  // the table last as long as the program.
  steps.Get()[Named(name).name] = {arrive, build};
}

void ElementKind::Arrive(RuntimeMadeObject& element) const {
  if (auto shown = steps->find(name); shown != steps->end()) shown->second.arrive(element);
}

// A kind without a build step has nothing that would report its end, so Built is called right
// here; otherwise the element would keep its place in the queue.
void ElementKind::Build(RuntimeMadeObject& element) const {
  auto shown = steps->find(name);
  if (shown != steps->end() && shown->second.build)
    shown->second.build(element);
  else
    element.Built();
}
