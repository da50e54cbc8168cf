#pragma once
#include "app/activity/characters/CharacterDef.h"
#include "app/making/panels/QueltEditRail.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

struct PictureCard;

// Lists the characters of whoever makes the space, and places them.
class QueltCharactersPanel final : public CreatorPanel {
 public:
  static int Count();                                                 // of those who stand in the scene
  static Task<Ref<RuntimeMadeObject>> Place(CharacterDef character);  // before whoever places it
  // Its portrait, or the first letters of its name: on a card of the library, and round in rows.
  static void FillPicture(const PictureCard& card, const CharacterDef& character);
  static void AddPicture(Node& parent, const CharacterDef& character, float size);

 protected:
  void Build(Node& card) override;
  void BuildFoot(Node& card) override;
  std::vector<Entry> Entries() override;
  std::string_view EmptyKey() const override;
  void AddRow(Node& list, const Entry& entry) override;

 private:
  QueltButton& AddWay(Node& parent, const std::string& key, const char* icon, Action<> open);  // out of the panel
};

}  // namespace Quelt::Creator
