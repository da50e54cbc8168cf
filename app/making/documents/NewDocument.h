#pragma once
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/panels/CreatorUI.h"

class TextField;

namespace Quelt::Creator {

class LibraryStore;

// What all kinds of documents share when one is made or deleted in the library. `kind` begins their texts: "quiz".
class NewDocument {
 public:
  // The buttons of a dialog that asks for a name, and its end: `create` gets a name that isn't empty, once.
  static void AskName(CreatorModal& dialog, TextField& field, const std::string& kind, const Action<>& cancel,
                      const Action<const std::string&>& create);
  // Says why it can't be made, and lets the person try again.
  static void Refused(CreatorModal* dialog, const std::string& kind, const QueltCreatorApi::Reply& reply);
  static void AskAgain(CreatorModal& dialog, const std::string& kind);  // its button can be pressed once more
  // Deletes it, unless something uses it: then it says what.
  static Task<bool> Erase(std::string kind, Ref<LibraryStore> library, std::string id);
  static Task<bool> OfferCopy(std::string name, std::string owner);  // of what only its owner may change
};

}  // namespace Quelt::Creator
