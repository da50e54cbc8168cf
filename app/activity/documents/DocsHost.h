#pragma once
#include "app/activity/documents/QueltDocs.h"
#include "app/interface/panels/CreatorModal.h"

namespace Quelt::Creator {

// Who hosts a session sees here what everybody has read, and what they searched in vain.
class DocsHost final : public Object {
 public:
  static void Boot();
  static void Open();
  static void Close();
  static bool IsOpen();
  static std::string Duration(float seconds);  // 75: "1:15"; 3725: "1:02:05"

 private:
  struct Reader {
    std::string name;
    std::optional<DocReadings> read;  // none: it can't be had
  };
  struct Document {
    std::string reference, name;
  };
  Task<> Load();
  void Say(const char* icon, const char* titleKey, const char* lineKey);
  void Draw(const std::vector<std::string>& missed);
  void DrawTable(Node& page);
  void DrawFooter();
  void Save();

  Own<CreatorModal> modal_;
  std::vector<Reader> readers_;
  std::vector<Document> documents_;
  int loading_ = 0;
};

}  // namespace Quelt::Creator
