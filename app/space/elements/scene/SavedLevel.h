#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "app/backend/records/SceneDocument.h"

// A scene as its makers saved it, and which of its elements are placed.
class SavedLevel {
 public:
  std::shared_ptr<const TP> myTP;  // none until it is here
  void UseSaved(TP details);
  const IQueltRecord* FindObjectDataByApiID(const std::string& id) const [[clang::lifetimebound]];
  static void KeepNewestCopies(TP& level);

 protected:
  const std::vector<const IQueltRecord*>& rows() const { return rows_; }  // those that are placed, in their order

 private:
  void NoteRows();
  std::map<std::string, const IQueltRecord*, std::less<>> records_;  // by the elements' ids
  std::vector<const IQueltRecord*> rows_;
};
