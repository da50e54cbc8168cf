#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/data/Record.h"

namespace Quelt::Share {

// What a scene's owner reads beside its code and link: who gets in by them, and who may edit the scene. The right to
// edit can be taken back there, wherever that person is.
class SceneAccess final : public Object {
 public:
  // `hint` says at first that everybody gets in.
  static void AddTo(Node& body, ::Label& hint, int scene);

 private:
  struct Editor {
    int id = 0;
    std::string name;
    FIELDS(id, name)
  };
  struct Access {
    std::string visibility;
    bool isProtected = false;
    std::vector<Editor> editors;
    FIELDS(visibility, isProtected, editors)
  };
  static Task<> Load(Ref<Node> body, Ref<::Label> hint, int scene);
  static constexpr size_t UnscrolledEditors = 2;
  static constexpr float EditorsHeight = 110;
  static void AddEditor(Node& list, Node& card, const Editor& editor, int scene);
  static Task<> TakeBack(Ref<Node> row, Ref<Node> card, Editor editor, int scene);
};

}  // namespace Quelt::Share
