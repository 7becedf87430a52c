// What a table is made of: the lists of fields and tags from which one is created.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace xbase {

class Data4;

// How a field gets its value.
enum FieldCode : int { PlainField = 0, AutoIncrement = 195, AutoTimestamp = 200 };

struct Field4info {
    struct Item {
        std::string name; // at most 10 characters, upper case
        char type = 'C';
        int len = 0;
        int dec = 0;
        int code = PlainField;
    };
    std::vector<Item> items;

    Field4info() = default;
    explicit Field4info(Data4& table); // the fields of an open table

    // The length only counts for C, W, N, F; the other types have their own. Answers 0 or ArgumentMissing.
    int add(std::string_view name, char type, int len = 0, int dec = 0, int code = PlainField);
    int del(std::string_view name);
};

struct Tag4info {
    struct Item {
        std::string name; // at most 10 characters, upper case
        std::string key;
        std::string filter{}; // empty: the tag holds every row, deleted ones too
        int unique = 0;       // 0 or DuplicateKey (20)
        bool descending = false;
    };
    std::vector<Item> items;

    Tag4info() = default;
    explicit Tag4info(Data4& table); // the tags of an open table

    int add(std::string_view name, std::string_view key, std::string_view filter = {}, int unique = 0,
        bool descending = false);
};

} // namespace xbase
