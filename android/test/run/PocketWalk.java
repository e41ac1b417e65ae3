import fake.Phone;
import java.nio.file.Path;

/** One guided walk, in front or in a pocket. Tells each sentence of it as "said MILLISECONDS TEXT", counted from the first step. */
public class PocketWalk extends Person {
    /** In seconds. The guide learns where somebody stands from each position: after these it knows no more, however long they stand. */
    private static final int STANDING = 40;

    public static void main(String[] args) throws Exception {
        String goal = System.getProperty("goal");
        open();
        logIn();
        Walk walk = new Walk(Path.of(System.getProperty("walk")));
        setOut(goal);
        hear("方向正确");
        hear("前方\\d+米"); // both set out in silence: each sentence moves the next
        if (Boolean.getBoolean("isInPocket")) {
            pocket();
            hear("Kestrova持续为你导航");
        }
        int told = walk.told();
        until("they have stood long enough", () -> walk.told() >= told + STANDING);
        Phone.hears = text -> { if (walk.begunAt != 0) System.out.println("said " + (System.nanoTime() - walk.begunAt) / 1000000 + " " + text); };
        patience += walk.length();
        walk.goOn();
        hear("您已到达目的地，.*" + goal);
        System.exit(0);
    }
}
