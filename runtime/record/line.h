// A connection to the database server that the settings name, and values as it sends and takes them.
#pragma once
#include <libpq-fe.h>
#include "books.h"

namespace books
{

bool server_is_named();  // in the settings of this computer

struct Refusal {
    std::string why;
    bool is_answer = false;  // the server, or what it proves itself with, said no; else nobody answered
};
// Null = refused. `who` is what others see of whoever keeps them waiting.
PGconn* call_server(const std::string& database, const std::string& who, Refusal& refusal);

// Of one statement.
class Answer
{
public:
    explicit Answer(PGresult* result) : result_(result) {}
    ~Answer() { PQclear(result_); }
    Answer(Answer&& other) noexcept : result_(std::exchange(other.result_, nullptr)) {}
    Answer& operator=(Answer&&) = delete;
    bool done() const
    {
        const ExecStatusType status = PQresultStatus(result_);
        return status == PGRES_TUPLES_OK || status == PGRES_COMMAND_OK || status == PGRES_SINGLE_TUPLE;
    }
    int rows() const { return done() ? PQntuples(result_) : 0; }
    bool is_null(int row, int column) const { return PQgetisnull(result_, row, column); }
    std::string_view bytes(int row, int column) const
    {
        return {PQgetvalue(result_, row, column), size_t(PQgetlength(result_, row, column))};
    }
    template <class T>
    T number(int row, int column) const  // as it came in binary form
    {
        u64 value = 0;
        for (const char one : bytes(row, column).substr(0, sizeof(T))) value = value << 8 | uchar(one);
        return T(value);
    }
    std::string why() const { return result_ ? PQresultErrorMessage(result_) : "the server did not answer"; }
    std::string_view state() const
    {
        const char* state = result_ ? PQresultErrorField(result_, PG_DIAG_SQLSTATE) : nullptr;
        return state ? state : "";
    }

private:
    PGresult* result_;
};

// What a statement is given, in binary form.
class Values
{
public:
    template <class T>
    static void put(std::string& to, T value)
    {
        for (int i = int(sizeof value) - 1; i >= 0; --i) to += char(u64(value) >> (8 * i));
    }
    template <class T>
    Values& add(T value)
    {
        put(next(), value);
        return *this;
    }
    Values& text(std::string value)
    {
        next() = std::move(value);
        return *this;
    }
    Values& add(const std::vector<u64>& addresses);

    bool send(PGconn* line, const char* prepared) const;

private:
    std::string& next() { return values_.emplace_back(); }
    std::vector<std::string> values_;
};

class Array
{
public:
    enum Type : i32 { int8 = 20, int2 = 21, int4 = 23, bytes = 17 };
    Array(Type type, size_t count);
    template <class T>
    void add(T value)
    {
        Values::put(text_, i32(sizeof value));
        Values::put(text_, value);
    }
    void add(const void* from, size_t size);  // null stays null
    std::string text() && { return std::move(text_); }

private:
    std::string text_;
};

}  // namespace books
