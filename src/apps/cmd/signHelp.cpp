#include "apps/cmd/signHelp.h"

#include <string>

#include "apps/cmd/commandLine.h"
#include "platform/language.h"

// {17} stands for message 17.

namespace quillmark::cmd {

namespace {

constexpr std::string_view title = R"(  > WynCmd.exe -sign -subcommand [-iooptions] [-options]
    -subcommand : {10}
    -iooptions  : {16}
    -options    : {3}

)";

constexpr std::string_view usage = R"(  subcommand:
    -security      : {17}
    -field         : {18}
    -add <name>    : {19}
    -addnew <name> : {20}
    -make <7d/7s/cd/ts> [name]
                   : {165}
                     {170}
    -makenew <7d/7s/cd/ts> [name]
                   : {166}
                     {170}
    -target [sha1/sha2]
                   : {167}
                     {171}
    -embed <file>  : {168}
                     {172}
    -add-ts        : {169}
    -help <s/c/o/v>
                   : {21}

  iooptions:
    -in <file>  : {22}
    -out <file> : {23}

  options:
    -sf <name> [page ax ay bx by]
                : {24}
    -si <name>  : {25}
    -ci <name>  : {26}
    -oi <name>  : {27}
    -sign-time <GeneralizedTime>
                : {198}
)";

constexpr std::string_view basicOptions = R"(  {28}
    -sign-type <fld/nml/mdp/n256/m256/n512/m512>
                : {29}
                  {188}
                  {189}
    -mdp-type <chg/sgn/ant>
                : {30}
    -ap-type <none/wgt/img>
                : {31}
    -add-flag <none/chain>
                : {32}
    -reason <reason>
                : {33}
    -location <location>
                : {34}
    -contact <contactInfo>
                : {35}
    -ts-type <none/3161/sha2@>
                : {36}
                  {157}
    -ts-url <address>
                : {37}
    -ts-userid <userid>
                : {38}
    -ts-passwd <password>
                : {39}
)";

constexpr std::string_view appearanceOptions = R"(  {40}
    -finger-print <hexstr>
                : {41}
    -p12-file <password> [filepath]
                : {161}
    -x509-file <filepath>
                : {187}
    -graphic-type <file/name/none>
                : {42}
    -file-path <filepath>
                : {43}
    -text-flag <none/name|date|reason|location|issuer|label|logo>
                : {44}
                  {45}
                  {56}
)";

constexpr std::string_view securityOptions = R"(  {46}
    -encrypt-type <none/passwd/certs>
                : {47}
    -user-passwd <password>
                : {48}
    -owner-passwd [perm-flag] <password>
                : {49}
    -finger-print [perm-flag] <hexstr>
                : {50}
    -cert-file [perm-flag] <filepath>
                : {51}
    -output-flag <none/webopt>
                : {52}

  note:
    [perm-flag] : {53}
                  {54}
)";

constexpr std::string_view verifyOptions = R"(  {55}
    -sign-flag <trust|crl|cache|nldap>
                : {58}
                    trust = {60}
                    crl   = {61}
                    cache = {62}
                    nldap = {195}
)";

// Two of the services are only offered in Japan.
std::string withTimeStampServices(std::string screen) {
    const std::size_t place = screen.find('@');
    return place == std::string::npos ? screen
                                      : screen.replace(place, 1, isJapaneseUser() ? "/pfu/amano" : "");
}

struct OptionScreen {
    char letter;
    std::string_view text;
};

constexpr OptionScreen optionScreens[] = {
    {'s', basicOptions}, {'c', appearanceOptions}, {'o', securityOptions}, {'v', verifyOptions}};

}  // namespace

bool signHelp(std::string_view value, Reporter& reporter) {
    if (value.empty()) {
        reporter.printUsage(std::string(title) + std::string(usage));
        return false;
    }
    const std::string letter = toLowerCase(std::string(value.substr(0, 1)));
    for (const OptionScreen& screen : optionScreens) {
        if (letter[0] == screen.letter) {
            reporter.printUsage(withTimeStampServices(std::string(title) + std::string(screen.text)));
            return true;
        }
    }
    return false;
}

}  // namespace quillmark::cmd
