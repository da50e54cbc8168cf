#pragma once
#include "app/backend/records/SceneDocument.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;
class SceneMaker;

// A kind of element: what it is called in the room and in documents, and what it is made from. The folder that shows a
// kind says how: `ElementKind::Show("myimage", &Arrive, &Build)`.
struct ElementKind {
  // How the records of a kind are read and written.
  struct Sort {
    std::shared_ptr<IQueltRecord> (*read)(std::string_view json);  // none where it makes no sense
    std::string (*write)(const IQueltRecord& record);
    bool (*is)(const IQueltRecord& record);
    std::string (*name)(const IQueltRecord& record);
    std::string (*file)(const IQueltRecord& record);  // what it shows; empty for those without one
  };
  using Step = void (*)(RuntimeMadeObject& element);

  std::string_view name;  // in the room
  std::string_view type;  // of its document; empty for those with records of their own
  std::string_view prefab;
  Ref<Node> SceneMaker::* parent;  // none: it stays where it is
  const Sort* record;
  bool isModel = false, isQueued = false;  // queued: it is built in its turn

  static const ElementKind& Named(std::string_view name);  // one that shows nothing, where it is unknown
  static const ElementKind* Of(const IQueltRecord& record);
  // Arrive: its record is here. Build: its turn has come; it ends with `element.Built()`.
  static void Show(std::string_view name, Step arrive, Step build = nullptr);
  void Arrive(RuntimeMadeObject& element) const;
  void Build(RuntimeMadeObject& element) const;
};
