/*
 * Prepares the TLS context with which the service answers, from a certificate and a key in one
 * folder. If either file is missing, a new self-signed pair is written first, the key before the
 * certificate. Both are then loaded from disk, whether they were just made or not, so one path
 * checks them all. The context belongs to the object and is freed with it or at the next Open.
 */
#include "service/net/Certificate.h"

#include <fcntl.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <unistd.h>

namespace {
// The private key first appears under another name, already closed to others, so that a half-written file is
// never taken for the real one.
template <class F>
bool WriteFile(const std::filesystem::path& path, mode_t rights, F write) {
  std::filesystem::path unfinished = path;
  unfinished += ".new";
  // What an interrupted run left behind would make O_EXCL fail. O_EXCL in turn makes sure that the
  // file is created here, with these rights, and not opened with older ones.
  unlink(unfinished.c_str());
  int file = open(unfinished.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights);
  if (file < 0) return false;
  FILE* stream = fdopen(file, "w");
  // The bytes must be on the disk before the rename, or a power cut could leave the real name on
  // an empty file.
  bool done = write(stream) == 1 && fflush(stream) == 0 && fsync(file) == 0;
  fclose(stream);
  return done && rename(unfinished.c_str(), path.c_str()) == 0;
}

X509* MakeCertificate(EVP_PKEY* key) {
  X509* certificate = X509_new();
  // Versions count from zero: 2 means X.509 v3, which extensions need.
  X509_set_version(certificate, 2);
  uint64_t serial = 0;
  RAND_bytes(reinterpret_cast<unsigned char*>(&serial), sizeof serial);
  // The shift leaves 63 random bits, which fit into eight bytes without a leading zero.
  ASN1_INTEGER_set_uint64(X509_get_serialNumber(certificate), serial >> 1);
  // It is valid from a day ago, so that clients whose clocks are somewhat behind accept it.
  X509_gmtime_adj(X509_getm_notBefore(certificate), -24 * 3600);
  X509_time_adj_ex(X509_getm_notAfter(certificate), 3650, 0, nullptr);
  X509_set_pubkey(certificate, key);
  X509_NAME* name = X509_get_subject_name(certificate);
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_UTF8, reinterpret_cast<const unsigned char*>("Quelt local service"),
                             -1, -1, 0);
  // Issuer and subject are the same, as it is signed with its own key.
  X509_set_issuer_name(certificate, name);
  for (auto [id, value] :
       {std::pair(NID_basic_constraints, "critical,CA:FALSE"), std::pair(NID_ext_key_usage, "serverAuth"),
        std::pair(NID_subject_alt_name, "DNS:localhost,IP:127.0.0.1,IP:::1")}) {
    X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, nullptr, id, value);
    X509_add_ext(certificate, extension, -1);
    X509_EXTENSION_free(extension);
  }
  X509_sign(certificate, key, EVP_sha256());
  return certificate;
}
}  // namespace

Certificate::~Certificate() { SSL_CTX_free(context_); }

std::string Certificate::Open(const std::filesystem::path& folder) {
  std::filesystem::path certificate = PublicPart(folder), key = folder / "certificate.key";
  // A key fits one certificate only, so both are made anew even if just one is missing.
  if (!exists(certificate) || !exists(key)) {
    EVP_PKEY* made = EVP_EC_gen("P-256");
    X509* signedOne = MakeCertificate(made);
    bool written = WriteFile(key, 0600,
                             [&](FILE* file) {
                               return PEM_write_PrivateKey(file, made, nullptr, nullptr, 0, nullptr, nullptr);
                             }) &&
                   WriteFile(certificate, 0644, [&](FILE* file) { return PEM_write_X509(file, signedOne); });
    X509_free(signedOne);
    EVP_PKEY_free(made);
    if (!written) return "cannot write the certificate into " + folder.string();
  }
  SSL_CTX_free(context_);  // of an earlier attempt
  context_ = SSL_CTX_new(TLS_server_method());
  SSL_CTX_set_min_proto_version(context_, TLS1_2_VERSION);
  // A client that closes without TLS's own goodbye counts as an ordinary end, not as an error.
  SSL_CTX_set_options(context_, SSL_OP_NO_RENEGOTIATION | SSL_OP_IGNORE_UNEXPECTED_EOF);
  if (SSL_CTX_use_certificate_chain_file(context_, certificate.c_str()) != 1 ||
      SSL_CTX_use_PrivateKey_file(context_, key.c_str(), SSL_FILETYPE_PEM) != 1 ||
      SSL_CTX_check_private_key(context_) != 1) {
    // OpenSSL keeps errors in a queue per thread; left there, they could be taken for the failure
    // of a later call.
    ERR_clear_error();
    return "cannot read " + certificate.string() + " and its key; remove both to have new ones made";
  }
  return {};
}
