// A vendor may deliver devices with a login for the update service: the file TrovanaCE.ini in the program's folder holds
// it in a line "Settings\UpdLogin=", scrambled with the key that device.ini names as "login_key".
#pragma once

#include <optional>
#include <string>
#include <string_view>

struct Login {
  std::string name;
  std::string password;
  bool operator==(const Login&) const = default;
};

// Takes the login over into the user's settings, where these have none yet. Called once, before the core starts.
void ProvisionSettings();

// Decodes the value of such a line, which has two hexadecimal digits for each byte of "name|password", combined with
// the key's bytes. The result is empty when the value is damaged.
std::optional<Login> DescrambleLogin(std::string_view value, std::string_view key);
