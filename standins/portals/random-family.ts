/** Relatives at CDSL, made by chance: each of them reaches some of the others' accounts, too. */

interface Relative {
  username: string;
  email: string;
  loginId: string;
  pan: string;
  password: string;
  /** As the portal shows them: the own one first. */
  boids: string[];
}

/** No two families with different numbers have anything in common. */
export function randomFamily(number: number, chance: () => number): Relative[] {
  const home = String(number).padStart(4, "0");
  const email = `rao${home}@example.in`;
  const relatives = ["Asha", "Ravi", "Sita"].map((name, place) => ({
    username: `${name} Rao ${home}`,
    email: chance() < 0.5 ? email : `${name}${email}`,
    loginId: `${name}${home}`,
    pan: `ABCP${"RST"[place]}${home}F`,
    password: `${name}-1`,
    boids: [`12000000${home}000${place}`],
  }));
  const own = relatives.flatMap(({ boids }) => boids);
  for (const { boids } of relatives)
    boids.push(...own.filter((boid) => !boids.includes(boid) && chance() < 0.5));
  return relatives;
}
