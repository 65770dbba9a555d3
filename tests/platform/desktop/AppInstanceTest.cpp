#include "AppInstance.h"

#include "support.h"

#include <future>

using namespace std::chrono_literals;
using Message = AppInstance::Message;

namespace {

std::future<bool> laterStart(const Message &message)
{
    return std::async(std::launch::async, [=] { return AppInstance().handOver(message); });
}

bool answerOf(std::future<bool> start)
{
    EXPECT_TRUE(waitFor([&] { return start.wait_for(0s) == std::future_status::ready; }));
    return start.get();
}

// As a window does that comes to the front.
std::string useUpToken()
{
    const QByteArray token = qgetenv("XDG_ACTIVATION_TOKEN");
    qunsetenv("XDG_ACTIVATION_TOKEN");
    return token.toStdString();
}

} // namespace

TEST(AppInstanceTest, HandsLaterStartsToTheFirst)
{
    const Message files{Message::Kind::Files, {"/tmp/caf\xe9 \n.jpg", std::string(1'000'000, 'a')}};
    const Message service{Message::Kind::Service, {"/tmp"}};
    std::vector<Message> taken;
    {
        AppInstance first;
        EXPECT_FALSE(first.handOver({}));
        EXPECT_TRUE(answerOf(laterStart(files))); // while it is still starting
        first.setReceiver([&](const Message &message) {
            taken.push_back(message);
            useUpToken();
        });
        // Here all programs share the environment, in which the first one has the leave for its window.
        EXPECT_TRUE(waitFor([&] { return taken == std::vector{files}; }));
        EXPECT_TRUE(answerOf(laterStart(service)));
        EXPECT_TRUE(waitFor([&] { return taken == std::vector{files, service}; }));
    }
    EXPECT_FALSE(answerOf(laterStart(files)));
}

// Else the window that opens a file stays behind the file manager.
TEST(AppInstanceTest, HandsOverTheLeaveToComeToTheFront)
{
    AppInstance first;
    first.handOver({});
    std::string tokens;
    first.setReceiver([&](const Message &) { tokens += '(' + useUpToken() + ')'; });
    for (const auto &[name, token] :
        {std::pair("DESKTOP_STARTUP_ID", "old"), {"XDG_ACTIVATION_TOKEN", "new"}, {"", ""}}) {
        const std::string before = tokens;
        if (*name)
            qputenv(name, token);
        auto start = laterStart({});
        EXPECT_TRUE(answerOf(std::move(start)));
        qunsetenv(name);
        EXPECT_TRUE(waitFor([&] { return tokens != before; }));
    }
    EXPECT_EQ(tokens, "(old)(new)(none)");
}

TEST(AppInstanceTest, KeepsMessagesWhileTheUserIsAskedSomething)
{
    AppInstance first;
    first.handOver({});
    std::string events;
    first.setReceiver([&](const Message &message) {
        events += '(' + message.paths.front().string();
        if (message.paths.front() == "a") {
            EXPECT_TRUE(answerOf(laterStart({.paths = {"b"}})));
        }
        events += ')';
    });
    const auto start = laterStart({.paths = {"a"}});
    EXPECT_TRUE(waitFor([&] { return events == "(a)(b)"; })) << events;
}

TEST(AppInstanceTest, TakesNothingWhileItQuits)
{
    auto first = std::make_unique<AppInstance>();
    first->handOver({});
    first->setReceiver([](const Message &) { ADD_FAILURE(); });
    first->stopListening();
    auto start = laterStart({});
    EXPECT_EQ(start.wait_for(100ms), std::future_status::timeout); // its files may not be saved yet
    first.reset();
    EXPECT_FALSE(answerOf(std::move(start)));
}
