#include "apps/cmd/help.h"

#include <utility>

#include "apps/cmd/commandLine.h"
#include "apps/cmd/messages.h"
#include "platform/language.h"

namespace quillmark::cmd {

namespace {

constexpr std::size_t widestCheck = 5;

std::string syntaxOf(const Option& option) {
    if (option.choices.empty()) {
        return std::string(option.syntax);
    }
    std::string words;
    for (const Choice& choice : option.choices) {
        if (!choice.word.empty() && (!choice.isForJapanese || isJapaneseUser())) {
            words += (words.empty() ? "" : option.takesSeveral ? "|" : "/") + std::string(choice.word);
        }
    }
    return " <" + words + ">";
}

std::vector<std::string> helpOf(const Option& option) {
    std::vector<std::string> lines;
    for (const Text& line : option.help) {
        if (!line.english.empty()) {
            lines.push_back(textFor(line));
        }
    }
    for (const Choice& choice : option.choices) {
        const std::string word(choice.word);
        if (choice.help.english.empty()) {
            continue;
        }
        if (option.takesSeveral) {
            lines.push_back("  " + word + std::string(widestCheck - word.size(), ' ') + " = " +
                            textFor(choice.help));
        } else {
            if (choice.beginsLine) {
                lines.emplace_back();
            }
            lines.back() += word + "=" + textFor(choice.help) + "/";
        }
    }
    if (!option.choices.empty() && !option.takesSeveral) {
        lines.back().back() = ')';
    }
    return lines;
}

std::string entryOf(const Option& option, const Section& section) {
    std::string entry = "    " + std::string(option.name.starts_with('[') ? "" : "-") +
                        std::string(option.name) + syntaxOf(option);
    if (entry.size() < section.column) {
        entry.resize(section.column, ' ');
    } else {
        entry += section.wraps ? "\n" + std::string(section.column, ' ') : " ";
    }
    std::string before = ": ";
    for (const std::string& line : helpOf(option)) {
        entry += before + line + "\n";
        before = std::string(section.column + 2, ' ');
    }
    return entry;
}

}  // namespace

void printScreen(const Screen& screen, Reporter& reporter, std::string_view command) {
    std::string text = "  > WynCmd.exe " + std::string(command) + (command.empty() ? "" : " ") +
                       std::string(screen.command) + "\n";
    for (const Section& section : screen.sections) {
        text += textFor(section.title);
        for (const Option& option : section.options) {
            text += entryOf(option, section);
        }
    }
    reporter.printUsage(text);
}

bool signHelp(std::string_view value, Reporter& reporter) {
    if (value.empty()) {
        printScreen(screens::sign, reporter);
        return false;
    }
    const std::string letter = toLowerCase(std::string(value.substr(0, 1)));
    for (const auto& [first, screen] : {std::pair('s', &screens::basics),
                                        {'c', &screens::appearance},
                                        {'o', &screens::protection},
                                        {'v', &screens::checks}}) {
        if (letter[0] == first) {
            printScreen(*screen, reporter);
            return true;
        }
    }
    return false;
}

}  // namespace quillmark::cmd
