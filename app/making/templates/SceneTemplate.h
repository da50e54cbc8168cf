#pragma once
#include <map>

#include "app/backend/records/SceneDocument.h"
#include "app/blocks/language/PageDocument.h"
#include "base/Event.h"
#include "base/Math.h"
#include "base/PerRun.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The contents of a template: the records of its elements, with all that features keep in them, and its scripts.
struct SceneTemplate {
  struct Element {
    std::string id, kind, link, name;
    std::string type;                // of its record, by name
    std::optional<std::string> one;  // the block of which a scene has only one, where it has such
    Json data;                       // the record
    FIELDS(id, kind, link, name, type, one, data)

    static std::optional<Element> Of(const RuntimeMadeObject& element);  // none where it is no part of a template
    static Element Of(const IQueltRecord& record);                       // of one that stands nowhere yet
    std::shared_ptr<IQueltRecord> Record() const;                        // none where it can't be read
  };
  struct Document {
    std::string kind, id;  // of the library of whoever saved it
  };
  using Swaps = std::map<std::string, std::string, std::less<>>;

  static constexpr float Hidden = -100;  // metres: what lies below only keeps data of the scene
  int v = 1;
  std::string env;  // the place in which the scene plays
  std::vector<Element> objects;
  Json pages = Json::array();
  FIELDS(v, env, objects, pages)

  static SceneTemplate OfThisScene();
  static std::string Place();                                               // in which the open scene plays
  static std::shared_ptr<const SceneTemplate> Read(std::string_view text);  // none where it is no template

  std::vector<UnifiedPageDocument> Pages() const;  // with blocks that have never been anywhere else
  std::vector<Document> Documents() const;         // that its elements and scripts name
  Swaps FreshIds() const;
  // The same with other ids, wherever they stand as whole words.
  SceneTemplate With(const Swaps& ids) const;
  static std::string With(std::string_view text, const Swaps& ids);
  // The way by which all of it is moved: none in the same place, else to the spot before the person.
  Vector3 Shift() const;
};

}  // namespace Quelt::Creator
