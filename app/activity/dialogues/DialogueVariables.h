#pragma once
#include <optional>
#include <string>
#include <string_view>

class Variable;

namespace Quelt::Creator {

// The variables of scripts, as conditions and actions of other features name, compare and change them.
class DialogueVariables {
 public:
  static Variable* Find(std::string_view name);  // of the scene, else of a page; "[Scene] Score" too
  static std::optional<std::string> Read(std::string_view name);
  // As numbers where both are some: "=", "!=", ">", "<", ">=", "<=". Texts are equal in any case of letters.
  static bool Compare(std::string_view name, std::string_view op, std::string_view value);
  // "add" adds numbers, so that nobody's share is lost when several do it at once. Everything else sets. The room hears
  // of it.
  static void Set(std::string_view name, std::string_view op, std::string_view value);
};

}  // namespace Quelt::Creator
