#pragma once
#include <filesystem>
#include <string>

// The service on this machine that plays the backend when no other is set. Programs that run at the same time
// share one; it ends a moment after the last of them has, however that ended.
class LocalService {
 public:
  // Joins the one that works in this folder, or starts it. Answers what went wrong, or nothing.
  std::string Join(const std::filesystem::path& folder);
  ~LocalService();

  const std::string& address() const { return address_; }  // "https://127.0.0.1:44343"
  std::filesystem::path Certificate() const { return folder_ / "certificate.pem"; }  // the only one to trust

 private:
  std::string Start();
  std::filesystem::path folder_;
  std::string address_;
  int using_ = -1;  // a lock that the service watches
};
