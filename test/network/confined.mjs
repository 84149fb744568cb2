// Runs a server inside a network namespace of its own, and relays two loopback ports through socket files: the
// server's, and the one that it calls back. DCMTK's servers can't be told to listen on loopback alone.
import { execFileSync, spawn } from 'node:child_process';
import { connect, createServer } from 'node:net';

const [inward, outward, port, backPort, command, ...args] = process.argv.slice(2);

const relay = (to) =>
  createServer({ noDelay: true }, (from) => {
    const onward = connect({ ...to, noDelay: true });
    from.on('error', () => onward.destroy()).pipe(onward);
    onward.on('error', () => from.destroy()).pipe(from);
  });

if (process.env.CONFINED) {
  execFileSync('ip', ['link', 'set', 'lo', 'up']);
  relay({ host: '127.0.0.1', port }).listen(inward);
  if (Number(backPort)) relay({ path: outward }).listen(backPort, '127.0.0.1');
} else {
  relay({ path: inward }).listen(port, '127.0.0.1');
  relay({ host: '127.0.0.1', port: backPort }).listen(outward);
}
const child = process.env.CONFINED
  ? spawn(command, args, { stdio: 'ignore' })
  : spawn('unshare', ['-rn', ...process.argv], { env: { ...process.env, CONFINED: '1' }, stdio: 'ignore' });
child.on('exit', () => process.exit());
process.on('SIGTERM', () => child.kill());
