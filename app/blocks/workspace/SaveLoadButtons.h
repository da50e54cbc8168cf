#pragma once
#include "app/blocks/pages/PageManager.h"

// Saving the open page at once, and going back to what the backend has.
class SaveLoadButtons {
 public:
  static void Save();
  static Task<> Load();                      // the open page, for everyone in the room
  static Task<> LoadAllPagesLegacy();        // here alone; what runs begins anew
  static void ToFile();                      // all pages
  static Task<> FromFile(std::string text);  // in place of all pages, for everyone in the room
  static void OpenMenu();

 private:
  static bool TryAcquirePageLock(const PageData& page);
};
