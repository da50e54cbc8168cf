#pragma once
#include <map>
#include <set>

#include "app/backend/records/Catalogue.h"
#include "app/files/downloads/QueltObjectKinds.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "base/data/Json.h"

namespace Quelt::Library {

// What everybody may place: models, sounds, music and panoramas, each with a tree of categories, and whole
// environments.
//
//   auto& sounds = QueltObjectLibrary::Of(QueltObjectLibrary::Family::Sounds);
//   sounds.Load({this, [this](const std::string& problem) { ... }});
class QueltObjectLibrary {
 public:
  enum class Family : int32_t { Models, Sounds, Music, Panoramas };
  static constexpr int PageSize = 100, MostPages = 50;
  static constexpr double KeepSeconds = 600;
  static constexpr std::string_view EnvironmentsCategory = "queltenvironements";

  struct Item final : Object {
    EnvironementObject record;
    std::string description, categoryName;
    Family family = Family::Models;
    float duration = 0;      // seconds; 0: nobody knows
    bool mayRemove = false;  // whoever is here has shared it, or keeps order everywhere
    std::string sought;      // all that a search looks at, folded
    void Index();            // after its words have changed
    std::string File() const { return record.OBJFile.value_or(""); }
    std::string Name() const { return record.nom.value_or(""); }
    std::string Category() const { return record.Categorie.value_or(""); }
  };
  using Items = std::vector<Own<Item>>;

  // A node of the tree. Those without items are not in it.
  struct Category {
    static constexpr int Last = std::numeric_limits<int>::max();
    std::string id, name, image;
    int count = 0, own = 0, depth = 0, position = Last;
    Category* parent = nullptr;
    std::vector<Category*> children;
    std::set<std::string> ids;  // its own, and those of all below it
  };

  using Answer = Action<const std::string&>;  // what went wrong; empty: nothing

  class Store final : public Object {
   public:
    explicit Store(Family family) : family_(family) {}
    void Load(Answer done = {}, bool again = false);  // at once where it was read a short while ago
    const std::optional<Items>& All() const { return items_; }
    const std::vector<Category*>& Categories() const { return categories_; }  // as one reads them, from the top
    const std::vector<Category*>& Roots() const { return roots_; }
    const Category* Find(std::string_view id) const;
    bool Reading() const { return reading_; }
    void Settle(Items items, const Json& categories);

   private:
    Task<> Read();
    void Finish(const std::string& problem);
    void Grow(const Json& categories);
    static void Count(Category& category, int depth);

    Family family_;
    std::optional<Items> items_;
    std::map<std::string, Category, std::less<>> byId_;
    std::vector<Category*> categories_, roots_;
    double readAt_ = -9999;
    bool reading_ = false;
    std::vector<Answer> waiting_;
  };

  static Store& Of(Family family);
  static void Forget();  // with who signs out
  static UI::QueltObjectKinds::Kind KindOf(Family family);

  static void LoadEnvironments(Answer done);
  static const std::optional<Items>& Environments();
  static bool IsEnvironment(const EnvironementObject& record);

  static std::string Describe(const EnvironementObject& record);  // empty: nobody wrote anything
  static void LoadPublicDescriptions();
  static inline PerRun<Event<>> Described;

  // All that is searched for stands in one text; the words typed are folded once.
  static std::string Wanted(std::string_view typed);
  static bool Matches(const Item& item, std::string_view wanted) {
    return item.sought.find(wanted) != std::string::npos;
  }

 private:
  struct State;
  static State& Now();
  struct Page;
  static Task<Reading<Page>> Ask(std::optional<int> category, int page, Family family, bool below);
  static Task<Reading<Items>> AskAll(std::optional<int> category, Family family, bool below,
                                     std::map<std::string, std::string>* names);
  static Task<Reading<Json>> AskCategories(std::string type);
  static Task<> ReadEnvironments();
  static Task<> ReadDescriptions();
  static Own<Item> MakeItem(const Json& dto, Family family);
};

}  // namespace Quelt::Library
