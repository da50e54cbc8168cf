#pragma once
#include "app/blocks/language/values/VariablesManager.h"

// Makes and deletes variables for whoever writes the open page: the others in the room hear of it.
class PageVariables {
 public:
  static VariableTable& Table(bool ofScene);  // of the scene, or of the open page
  static Variable& Create(bool ofScene, const std::string& key, VariableType type, const std::string& value);
  static void Delete(bool ofScene, const std::string& key);
  // Sets the value with which a variable begins, and which it has from now on.
  static void SetFirst(bool ofScene, const std::string& key, const std::string& value);
};
