#pragma once
#include <functional>

#include "app/backend/records/SceneDocument.h"
#include "app/space/elements/ElementFeature.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "base/data/Draft.h"

// Knows which features the elements of this space have: each keeps a block of its own in the properties of its element.
class QueltRecords {
 public:
  // While an element has a block of this kind, the feature stands on it. Elements from before there were such blocks
  // may say the same in other words: `older` reads a block from their properties, or null.
  using Older = Json (*)(const Json& properties);
  template <std::derived_from<ElementFeatureBase> T>
  static void Add(std::string kind, Older older = nullptr) {
    Register(std::move(kind), [](Node& element, const Fill& fill) { element.Add<T>(fill); }, older);
  }

  // The elements that have one, in the order in which they got it. Mind that the list changes with them.
  static const std::vector<RuntimeMadeObject*>& All(std::string_view kind);
  template <class T>
  static std::vector<T*> All(std::string_view kind);  // the features themselves
  // The element of a kind that a space has once. If two people made one at the same time, the same counts for
  // everybody.
  static RuntimeMadeObject* OfScene(std::string_view kind);
  // An element got a block of this kind, has another one now, or has none any more.
  static inline PerRun<Event<std::string_view, RuntimeMadeObject&>> Changed;

  static std::optional<Json> Read(const RuntimeMadeObject& element, std::string_view kind);
  static void Write(RuntimeMadeObject& element, std::string_view kind, Json block);  // for everybody; null: none
  // What was changed in the draft, and nothing else. False where the block can't be read here: it stays as it is.
  template <class T>
  static bool Write(RuntimeMadeObject& element, std::string_view kind, Draft<T>& draft) {
    const std::optional<T> written = WriteChanges(element, kind, draft);
    if (written) draft.Follow(*written);
    return written.has_value();
  }

  // Does that to the block of a feature, and changes nothing else in it: others may be at work on it too.
  // `QueltRecords::Change(*zone, [](ZoneBlock& block) { block.on = false; });`
  template <class Block, class F>
  static bool Change(ElementFeature<Block>& feature, F change) {
    Draft<Block> draft(feature.block());
    change(*draft);
    return WriteChanges(feature.element(), feature.kind(), draft).has_value();
  }

  // ---- what belongs to the scene, not to a thing in it: words that stand there for their block alone
  static constexpr Vector3 Nowhere{0, -500, 0};  // where it is placed, out of everybody's way
  struct SavedRecord {
    std::shared_ptr<const TPTexte> record;
    Json block;
  };
  static std::vector<SavedRecord> Saved(std::string_view kind);  // as the scene was saved, before they are here
  // For an element that has nothing but this block.
  static std::shared_ptr<TPTexte> New(std::string_view kind, Json block, std::string name, Vector3 position,
                                      Quaternion rotation = {});
  // None where there is no room or no scene.
  static Task<Ref<RuntimeMadeObject>> Create(std::string kind, Json block, std::string name, Vector3 position,
                                             Quaternion rotation = {});
  static bool HidesWords(const RuntimeMadeObject& element);

  // ---- what an element is
  static bool StandsAlone(const RuntimeMadeObject& element);
  static bool CanBecomeFixed(const RuntimeMadeObject& element);  // a door, a seat, a screen
  // For everybody. Features that had the same name follow, as do those of which the element is only the mark.
  static void Rename(RuntimeMadeObject& element, std::string_view name);

  // ---- for the element
  static void Adopt(RuntimeMadeObject& element, const std::string& properties);
  static void Gone(RuntimeMadeObject& element);

 private:
  using Fill = std::function<void(ElementFeatureBase&)>;
  using Make = void (*)(Node& element, const Fill& fill);
  struct Kind {
    std::string name;
    Make make;
    Older older;
    std::vector<RuntimeMadeObject*> elements;
  };
  // What the block is then; none where it can't be read here.
  template <class T>
  static std::optional<T> WriteChanges(RuntimeMadeObject& element, std::string_view kind, const Draft<T>& draft) {
    const std::shared_ptr<const Json> now = Block(element, kind);
    Json block = draft.Onto(now ? *now : Json::object());
    Reading<T> written = Record::Read<T>(block, Record::Blocks);
    if ((now && !Record::Read<T>(*now, Record::Blocks)) || !written) return std::nullopt;
    Write(element, kind, std::move(block));
    return std::move(*written);
  }
  static void Register(std::string kind, Make make, Older older);
  static std::shared_ptr<const Json> Block(const RuntimeMadeObject& element, std::string_view kind);  // or null
  static void Adopt(RuntimeMadeObject& element, Kind& kind, std::shared_ptr<const Json> block);
  static ElementFeatureBase* Find(const RuntimeMadeObject& element, std::string_view kind);
  static inline PerRun<std::vector<Kind>> kinds;  // in the order in which they were added; never fewer
};

template <class T>
std::vector<T*> QueltRecords::All(std::string_view kind) {
  const std::vector<RuntimeMadeObject*>& elements = All(kind);
  std::vector<T*> all;
  all.reserve(elements.size());
  for (const RuntimeMadeObject* element : elements) all.push_back(static_cast<T*>(Find(*element, kind)));
  return all;
}
