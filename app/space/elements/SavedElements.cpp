#include "app/space/elements/SavedElements.h"

#include "app/interface/kit/QueltNumbers.h"
#include "base/Log.h"

namespace {

template <class T>
std::shared_ptr<IQueltRecord> ReadAs(std::string_view json) {
  Reading<T> record = Record::Read<T>(json);
  if (record) return std::make_shared<T>(std::move(*record));
  Log::Error("[SavedElement] The record of an element makes no sense: " + record.why);
  return nullptr;
}

struct DocumentKind {
  std::string_view type, kind, prefab;
};
constexpr DocumentKind Documents[] = {{"3D", "myobject", "SceneMaker/GameObjectPrefab"},
                                      {"IMG", "myimage", "SceneMaker/ImagePrefab"},
                                      {"VID", "myvideo", "SceneMaker/VideoPrefab"},
                                      {"AUDIO", "myaudio", "SceneMaker/AudioSourcePrefab"},
                                      {"PDF", "PDF", "SceneMaker/PdfPrefab"},
                                      {"UnityDefault", "UnityObject", "SceneMaker/GameObjectPrefab"}};

SavedElement OfDocument(const TPDocument& record) {
  SavedElement saved{.name = record.Titre.value_or(""), .link = record.Fichier.value_or("")};
  std::string type = record.Type.value_or("");
  if (type == "UnityObject") {
    saved.kind = type;
    saved.prefab = record.Description.value_or("");
    saved.extension = saved.prefab.find('/') != std::string::npos;
  }
  for (const DocumentKind& known : Documents) {
    if (known.type == type) {
      saved.kind = known.kind;
      saved.prefab = known.prefab;
    }
  }
  return saved;
}

}  // namespace

SavedElement SavedElement::Of(const IQueltRecord& record) {
  if (auto* document = dynamic_cast<const TPDocument*>(&record)) return OfDocument(*document);
  if (auto* text = dynamic_cast<const TPTexte*>(&record))
    return {"SceneMaker/TextPrefab", "mytext", text->Text.value_or(""), ""};
  std::string name = record.RecordName();
  if (dynamic_cast<const TPCamera*>(&record)) return {"SceneMaker/CameraPrefab", "mycamera", name, ""};
  if (dynamic_cast<const Lumiere*>(&record)) return {"SceneMaker/LightPrefab", "mylight", name, ""};
  if (auto* person = dynamic_cast<const TPCharacter*>(&record)) {
    return {"SceneMaker/GameObjectPrefab", "mychar", name, person->File.value_or("")};
  }
  if (auto* model = dynamic_cast<const ElementsEnvironnement*>(&record)) {
    return {"SceneMaker/GameObjectPrefab", "myenv", name, model->OBJFile.value_or("")};
  }
  return {};
}

std::shared_ptr<IQueltRecord> SavedElement::Read(std::string_view kind, std::string_view json) {
  if (json.empty() || json == "null") return nullptr;
  if (kind == "mycamera") return ReadAs<TPCamera>(json);
  if (kind == "mytext") return ReadAs<TPTexte>(json);
  if (kind == "mylight") return ReadAs<Lumiere>(json);
  if (kind == "mychar") return ReadAs<TPCharacter>(json);
  if (kind == "myenv") return ReadAs<ElementsEnvironnement>(json);
  return ReadAs<TPDocument>(json);
}

std::string SavedElement::Write(const IQueltRecord& record) {
  std::string json;
  auto write = [&]<class T>(std::type_identity<T>) {
    if (auto* exact = dynamic_cast<const T*>(&record)) json = Record::Write(*exact);
  };
  write(std::type_identity<TPDocument>());
  write(std::type_identity<TPTexte>());
  write(std::type_identity<Lumiere>());
  write(std::type_identity<TPCamera>());
  write(std::type_identity<TPCharacter>());
  write(std::type_identity<ElementsEnvironnement>());
  return json;
}

bool SavedElement::IsModel(std::string_view kind) {
  return kind == "myobject" || kind == "UnityObject" || kind == "myenv" || kind == "mychar";
}

bool SavedElement::IsQueued() const {
  if (kind == "myimage" || kind == "myaudio" || kind == "PDF") return true;
  return IsModel(kind) && kind != "UnityObject" && !link.empty();
}

float SavedElement::toFloat(const std::optional<std::string>& figure, float otherwise) {
  return figure ? Quelt::UI::QueltNumbers::Parse(*figure, otherwise) : otherwise;
}

Vector3 SavedElement::Position(const ElementPose& pose) {
  return {toFloat(pose.PositionX), toFloat(pose.PositionY), toFloat(pose.PositionZ)};
}

Quaternion SavedElement::Rotation(const ElementPose& pose) {
  return Quaternion::Euler({toFloat(pose.RotationX), toFloat(pose.RotationY), toFloat(pose.RotationZ)});
}

// Words, lamps and cameras may come without a size.
Vector3 SavedElement::Scale(const IQueltRecord& record) {
  const bool plain = dynamic_cast<const TPTexte*>(&record) || dynamic_cast<const Lumiere*>(&record) ||
                     dynamic_cast<const TPCamera*>(&record);
  const float otherwise = plain ? 1 : 0;
  return {toFloat(record.ScaleX, otherwise), toFloat(record.ScaleY, otherwise), toFloat(record.ScaleZ, otherwise)};
}
