#pragma once
#include <functional>
#include <string>
#include <vector>

namespace Quelt::Creator {

class QueltItem;

// What people can come by in this scene: things that they find, that their role begins with, or that scripts give.
// `item` is a kind, or "tag:" and a tag.
class ItemSupply {
 public:
  static constexpr int Many = 1000;
  static int Of(std::string_view item);
  // The same where not all of them count. Without an item, any kind may.
  static int Of(std::string_view item, const std::function<bool(const std::string& type)>& counts);
  // Of those that people can hold: others stay in the bag, open no lock and can't be put anywhere.
  static int ToHold(std::string_view item);
  static bool CanBeHeld(const std::string& type);
  static bool IsGiven(std::string_view item);  // by a script, to whomever and how often it likes
  static bool CanBeFound(const QueltItem& item);

  // The placed ones, if whoever takes one leaves none for others.
  static std::vector<QueltItem*> OnlyForOne(std::string_view item);
  static std::vector<QueltItem*> OnlyForOne(std::string_view item,
                                            const std::function<bool(const std::string& type)>& counts);
  // What exists only once becomes one for everybody, which is said.
  static void LetEachTake(const std::vector<QueltItem*>& only);
};

}  // namespace Quelt::Creator
