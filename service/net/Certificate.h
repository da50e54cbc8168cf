#pragma once
#include <filesystem>
#include <string>

struct ssl_ctx_st;

// The service's certificate, with those that vouch for it. Made at first start where its folder holds none: then it is
// the only one that clients of this service trust.
class Certificate {
 public:
  ~Certificate();
  // Reads it from the folder, or makes it there. Answers what went wrong, or nothing.
  std::string Open(const std::filesystem::path& folder);
  ssl_ctx_st* context() const { return context_; }
  // The part of a certificate that clients need, to trust it.
  static std::filesystem::path PublicPart(const std::filesystem::path& folder) { return folder / "certificate.pem"; }

 private:
  ssl_ctx_st* context_ = nullptr;
};
